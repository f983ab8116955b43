/** One text track of the media element, with the cues that its owner puts there, moved by the viewer's offset. */

import { CONFIG } from '../../config/config';
import type { CueSettings } from './subtitle-text';

const { SUBTITLE_DEFAULT_LINE, SUBTITLE_DEFAULT_SIZE_PCT } = CONFIG.PLAYER;

export class CueTrack {
  private track: TextTrack | null = null;
  private video: HTMLVideoElement | null = null;
  private offset = 0;
  /** In the order in which they came. */
  private cues: VTTCue[] = [];

  get current(): TextTrack | null {
    return this.track;
  }

  /** An element never loses a track, so the same one is used again. */
  attach(video: HTMLVideoElement, label: string, language: string): TextTrack {
    if (!this.track || this.video !== video) {
      this.cues = [];
      this.track = video.addTextTrack('subtitles', label, language || 'und');
      this.video = video;
    }
    this.track.mode = 'showing';
    return this.track;
  }

  owns(track: TextTrack): boolean {
    return this.track === track;
  }

  /** False when the track didn't take the cue. */
  add(start: number, end: number, text: string, settings?: CueSettings): boolean {
    if (!this.track || !(end > start)) return false;
    try {
      const cue = new VTTCue(start + this.offset, end + this.offset, text);
      const wanted = { line: SUBTITLE_DEFAULT_LINE, size: SUBTITLE_DEFAULT_SIZE_PCT, ...settings };
      applyCueSettings(cue, wanted);
      this.track.addCue(cue);
      this.cues.push(cue);
      return true;
    } catch {
      return false;
    }
  }

  setOffset(seconds: number): void {
    const difference = seconds - this.offset;
    this.offset = seconds;
    if (difference === 0) return;
    // The track looks for the new place of each line that it holds, which takes long with thousands of them.
    const { cues } = this;
    this.clear();
    for (const cue of cues) {
      cue.startTime += difference;
      cue.endTime += difference;
      this.track?.addCue(cue);
    }
    this.cues = cues;
  }

  /** Drops what ended before this media time. */
  prune(time: number): void {
    this.remove((cue) => cue.endTime < time);
  }

  /** Joins a line that a live stream repeats in each of its segments. */
  merge(groups: readonly { kept: VTTCue; dropped: readonly VTTCue[]; end: number }[]): void {
    for (const { kept, end } of groups) kept.endTime = end;
    const dropped = new Set(groups.flatMap((group) => group.dropped));
    this.remove((cue) => dropped.has(cue));
  }

  get shownCues(): readonly VTTCue[] {
    return this.cues;
  }

  clear(): void {
    this.remove(() => true);
  }

  disable(): void {
    this.clear();
    if (this.track) this.track.mode = 'disabled';
  }

  private remove(isGone: (cue: VTTCue) => boolean): void {
    const { track } = this;
    if (!track) return;
    this.cues = this.cues.filter((cue) => {
      if (!isGone(cue)) return true;
      try {
        track.removeCue(cue);
      } catch {
        // the element has dropped it already
      }
      return false;
    });
  }
}

/** What the platform refuses stays as it is. */
export function applyCueSettings(cue: VTTCue, settings: CueSettings): void {
  // A line is read as a count or as a percentage, which must be known first.
  const { snapToLines, ...others } = settings;
  const fields = { ...(snapToLines === undefined ? {} : { snapToLines }), ...others };
  for (const [name, value] of Object.entries(fields)) {
    try {
      Object.assign(cue, { [name]: value });
    } catch {
      // a value out of range
    }
  }
}
