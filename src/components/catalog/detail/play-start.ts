/**
 * Play on a title's page. A file's provider often allows one connection, so nothing of it is read any more when playback
 * begins; and who presses Play while its subtitles are being read is asked whether to wait for them.
 */

import { createLogger } from '../../../services/log/logger';
import { mediaReadsPending, waitForMediaReadsIdle } from '../../../services/media/media-reads';
import type { PreviewPrefetch } from './preview-prefetch';
import { SubtitleWaitPrompt } from './subtitle-wait-prompt';
import type { TitleSubtitles } from './title-subtitles';

export interface PlayStartHandlers {
  /** Ends every request of the page: the queue of file reads must run empty. */
  endReads(): void;
  /** The viewer doesn't play after all. */
  resumePreviews(): void;
}

const log = createLogger('Catalog');

export class PlayStart {
  readonly prompt = new SubtitleWaitPrompt();
  /** What was asked for, as long as the question is open. */
  private asked: (() => void) | null = null;
  /** What plays once the page's reads have ended; a later press replaces it. */
  private next: (() => void) | null = null;

  constructor(
    private readonly subtitles: TitleSubtitles,
    private readonly previews: PreviewPrefetch,
    private readonly handlers: PlayStartHandlers,
  ) {}

  /** @param needsSubtitles false when the subtitles being read are another episode's */
  play(start: () => void, needsSubtitles = true): void {
    if (!needsSubtitles || !this.subtitles.isReading) {
      void this.playQuietly(start);
      return;
    }
    this.asked = start;
    this.prompt.show(
      {
        onWait: () => {
          log.info('Play waits for the subtitle read', 'event=subtitle.mkv.wait');
          void this.previews.stop(); // the subtitles get the whole line
        },
        onPlayNow: () => {
          log.info('Play without the subtitle read', 'event=subtitle.mkv.skip');
          this.asked = null;
          void this.playQuietly(start);
        },
        onCancel: () => {
          this.asked = null;
          this.handlers.resumePreviews();
        },
      },
      this.subtitles.waitText,
    );
  }

  /**
   * The subtitles are there, or can't be had: what waits for them plays, be the question answered or not. When it is gone,
   * so is the viewer.
   */
  subtitlesEnded(): void {
    const asked = this.prompt.visible ? this.asked : null;
    this.asked = null;
    this.prompt.hide();
    if (asked) void this.playQuietly(asked);
  }

  /** The page is left, or shows another title: nothing starts any more. */
  cancel(): void {
    this.prompt.hide();
    this.asked = null;
    this.next = null;
  }

  private async playQuietly(start: () => void): Promise<void> {
    const isStarting = this.next !== null;
    this.next = start;
    if (isStarting) return;
    this.handlers.endReads();
    if (this.previews.active || mediaReadsPending()) {
      await this.previews.stop();
      await waitForMediaReadsIdle();
    }
    const { next } = this;
    this.next = null;
    next?.();
  }
}
