/** Draws the text files (SRT and WebVTT) beside a film, one at a time. */

import { translate } from '../../i18n/translate';
import { createLogger } from '../log/logger';
import { CueTrack } from './cue-track';
import { type SubtitleSidecar, sidecarText } from './sidecar';
import { parseSubtitleText, type SubtitleCue } from './subtitle-text';

interface Entry extends SubtitleSidecar {
  cues?: readonly SubtitleCue[];
  loading?: Promise<readonly SubtitleCue[]>;
}

const log = createLogger('VodSubs');

export class VodSubs {
  private readonly cueTrack = new CueTrack();
  private entries: Entry[] = [];
  private shown = -1;
  /** Ends when something else is to be shown. */
  private showing = new AbortController();
  /** Ends when another film's files take their place. */
  private loading = new AbortController();

  /** The entry that shows or is being loaded; -1 for none. */
  get activeIndex(): number {
    return this.shown;
  }

  /** In the subtitle's own time; empty while it loads. */
  get activeCues(): readonly SubtitleCue[] {
    return this.entries[this.shown]?.cues ?? [];
  }

  attach(sidecars: readonly SubtitleSidecar[]): void {
    this.hide();
    this.loading.abort();
    this.loading = new AbortController();
    this.entries = sidecars.map((sidecar) => ({ ...sidecar }));
    if (sidecars.length > 0) log.info('attached', sidecars.length, 'sidecar track(s)');
  }

  /** The new entry's index. */
  add(sidecar: SubtitleSidecar): number {
    return this.entries.push({ ...sidecar }) - 1;
  }

  /** False when the file can't be had, or holds no lines. */
  async show(index: number, video: HTMLVideoElement): Promise<boolean> {
    const entry = this.entries[index];
    if (entry && index === this.shown) return true;
    this.hide();
    if (!entry) return false;
    const { signal } = this.showing;
    this.shown = index; // a track that is added asks for the default choice, which must find this one
    try {
      const cues = await loadCues(entry, this.loading.signal);
      if (signal.aborted) return true;
      this.cueTrack.attach(video, entry.name || entry.lang || translate('player.subtitles'), entry.lang);
      for (const { start, end, text, settings } of cues) this.cueTrack.add(start, end, text, settings);
      log.info('loaded', cues.length, 'cues from', entry.url || entry.id);
      return true;
    } catch (error) {
      if (signal.aborted) return true;
      this.hide();
      log.warn('VOD sidecar subtitle load failed', 'event=xtream.subtitle.load.failed', error);
      return false;
    }
  }

  hide(): void {
    this.showing.abort();
    this.showing = new AbortController();
    this.shown = -1;
    this.cueTrack.disable();
  }

  setOffset(seconds: number): void {
    this.cueTrack.setOffset(seconds);
  }

  owns(track: TextTrack): boolean {
    return this.cueTrack.owns(track);
  }
}

/** Once for each entry, however often it is shown; after a failure the next asking tries again. */
function loadCues(entry: Entry, signal: AbortSignal): Promise<readonly SubtitleCue[]> {
  entry.loading ??= readCues(entry, signal).catch((error) => {
    delete entry.loading;
    throw error;
  });
  return entry.loading;
}

async function readCues(entry: Entry, signal: AbortSignal): Promise<readonly SubtitleCue[]> {
  const cues = parseSubtitleText(await sidecarText(entry, signal));
  if (cues.length === 0) throw new Error('no subtitle lines'); // a page that says so comes with status 200, too
  entry.cues = cues;
  return cues;
}
