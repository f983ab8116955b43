/** Seek-preview pictures of a film. None are made yet; callers see a film without pictures. */

export interface PreviewStripHandle {
  readonly active: boolean;
  stop(): Promise<void>;
}

export interface PreviewPicture {
  seconds: number;
  url: string;
}

export interface PreviewStrip {
  nearest(seconds: number): PreviewPicture | null;
}

export function previewKey(accountId: string, kind: string, itemId: string): string {
  return `${accountId}:${kind}:${itemId}`;
}

export function getPreviewStrip(_key: string): PreviewStrip | null {
  return null;
}

export function startPreviewStrip(
  _key: string,
  _url: string,
  _resumeSecs = 0,
  _onUnavailable?: () => void,
): PreviewStripHandle | null {
  return null;
}
