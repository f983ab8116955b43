/** The television's own film player behind the media element. No host of this build has one. */

export interface AvplaySession {
  release(): void;
}

/** A session that plays the address for the element, or null when the element has to play it itself. */
export function openAvplay(_element: HTMLVideoElement, _url: string): AvplaySession | null {
  return null;
}

/** The application was hidden. */
export function suspendAvplay(_element: HTMLVideoElement): void {}

/** The application is shown again. */
export function restoreAvplay(_element: HTMLVideoElement): void {}

/** A whole number while the session buffers, else null. */
export function avplayBufferingPercent(_element: HTMLVideoElement): number | null {
  return null;
}
