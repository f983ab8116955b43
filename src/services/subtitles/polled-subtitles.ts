/** Subtitles of a live stream that are asked for again and again while it plays. */

import { fetchWithTimeout } from '../net/fetch-text';
import type { ManifestSubtitle } from '../tracks/manifest-tracks';
import { findSaved } from '../tracks/track-options';
import { CueTrack } from './cue-track';

/** What the viewer chose, as the manifest names it. */
export interface SubtitleChoice {
  name: string;
  lang: string;
}

const REFRESH_MS = 2000;

export abstract class PolledSubtitles {
  protected readonly cueTrack = new CueTrack();
  /** Ends with the present stream. */
  protected polling = new AbortController();

  stop(): void {
    this.polling.abort();
    this.polling = new AbortController();
    this.cueTrack.disable();
  }

  setOffset(seconds: number): void {
    this.cueTrack.setOffset(seconds);
  }

  owns(track: TextTrack): boolean {
    return this.cueTrack.owns(track);
  }

  protected repeat(refresh: () => Promise<void>, signal: AbortSignal): void {
    if (signal.aborted) return;
    const timer = setInterval(() => void refresh(), REFRESH_MS);
    signal.addEventListener('abort', () => clearInterval(timer));
  }
}

/** The viewer's choice, else the default one, else the first. */
export function pickRendition<T extends Pick<ManifestSubtitle, 'name' | 'lang' | 'isDefault'>>(
  renditions: readonly T[],
  choice: SubtitleChoice | null,
): T | undefined {
  return findSaved(renditions, choice) ?? renditions.find(({ isDefault }) => isDefault) ?? renditions[0];
}

/** A manifest or a piece of the subtitles, and the address it finally came from. */
export async function loadText(
  url: string,
  signal: AbortSignal,
  headers?: HeadersInit,
): Promise<{ text: string; url: string }> {
  const response = await fetchWithTimeout(url, { signal, headers });
  const text = await response.text();
  signal.throwIfAborted(); // its end may have come with the last bytes
  return { text, url: response.url || url };
}
