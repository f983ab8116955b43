/** A subtitle file offered beside a film: the provider's own, one read out of a Matroska copy, or one found online. */

import { fetchTextWithTimeout } from '../net/fetch-text';

export interface SubtitleSidecar {
  /** The provider's; "mkv:" and the language; or the online search's. */
  id: string;
  /** May be empty, as the language. */
  name: string;
  lang: string;
  /** Empty when the text is given. */
  url: string;
  text?: string;
}

const TIMEOUT_MS = 30_000;

export async function sidecarText({ text, url }: SubtitleSidecar): Promise<string> {
  return text ?? fetchTextWithTimeout(url, TIMEOUT_MS);
}
