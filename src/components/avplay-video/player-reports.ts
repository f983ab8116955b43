/** What the television's film player says unasked: that it waits for data, is at the end, or can't go on. */

import { createLogger } from '../../services/log/logger';
import { type AvplayListener, errorText, type GuardedPlayer } from './avplay-player';

export interface ReportHandlers {
  /** The player waits for data, or has enough again. */
  onBuffering(isBuffering: boolean): void;
  /**
   * Carries no value: the handler reads bufferingPercent, which is already updated by then.
   */
  onBufferingPercent(): void;
  onCompleted(): void;
  /** A line of the film's own subtitles, for so many ms; empty for none. */
  onSubtitle(duration: number, text: string): void;
  onError(reason: string, detail?: string): void;
}

const MAX_EVENT_DATA = 120;

const log = createLogger('Player');

/**
 * Keeps the buffering state that the player's callbacks report and passes the news to the
 * handlers. Each state field is set before its handler runs, so a handler can read the new value
 * here.
 */
export class PlayerReports {
  isBuffering = false;
  /** A whole number while the player waits for data, else null. */
  bufferingPercent: number | null = null;
  readonly listener: AvplayListener;

  constructor(
    private readonly player: GuardedPlayer,
    private readonly handlers: ReportHandlers,
  ) {
    this.listener = {
      onbufferingstart: player.whileOpen(() => this.onBufferingStart()),
      onbufferingprogress: player.whileOpen((percent) => this.onBufferingProgress(percent)),
      onbufferingcomplete: player.whileOpen(() => this.onBufferingComplete()),
      // Nothing to do: FilmClock polls the position with getCurrentTime while it runs.
      oncurrentplaytime() {},
      onstreamcompleted: player.whileOpen(() => {
        log.info('avplay onstreamcompleted', player.describe());
        handlers.onCompleted();
      }),
      // Only logged, with the data cut to 120 characters so that a long payload can't flood the
      // log.
      onevent: (type, data) => log.info('avplay onevent', type, String(data).slice(0, MAX_EVENT_DATA)),
      onerror: player.whileOpen((error) => this.onError('onerror', errorText(error))),
      onerrormsg: player.whileOpen((error, message) => this.onError('onerrormsg', errorText(error), message)),
      onsubtitlechange: player.whileOpen((duration, text) => handlers.onSubtitle(duration, text || '')),
      ondrmevent: (event) => log.info('avplay ondrmevent', errorText(event)),
      onresourceconflicted: player.whileOpen(() =>
        this.onError('onresourceconflicted', 'PLAYER_ERROR_RESOURCE_CONFLICTED'),
      ),
    };
  }

  private onBufferingStart(): void {
    log.info('avplay onbufferingstart', this.player.describe());
    this.isBuffering = true;
    this.handlers.onBuffering(true);
  }

  private onBufferingProgress(value: number): void {
    const percent = Math.round(value);
    const before = this.bufferingPercent;
    // A value that isn't a number rounds to NaN and is dropped; a repeat is too, so 41.6 after 42
    // tells nobody.
    if (!Number.isFinite(percent) || percent === before) return;
    this.setPercent(percent);
    // Logs the first value and then each change of quarter: 24 to 25 goes from 0 to 1 and is
    // logged, 25 to 49 stays at 1 and isn't.
    const hasNewQuarter = before === null || Math.floor(before / 25) !== Math.floor(percent / 25);
    if (hasNewQuarter) log.debug('avplay onbufferingprogress', value);
  }

  private onBufferingComplete(): void {
    log.info('avplay onbufferingcomplete', this.player.describe());
    this.isBuffering = false;
    // Cleared before onBuffering(false), so that handler finds no stale percentage. Without any
    // progress report it was null all along, and no change is announced.
    if (this.bufferingPercent !== null) this.setPercent(null);
    this.handlers.onBuffering(false);
  }

  private setPercent(percent: number | null): void {
    this.bufferingPercent = percent;
    this.handlers.onBufferingPercent();
  }

  private onError(callback: string, reason: string, detail = ''): void {
    // Only onerrormsg brings a detail; for the other callbacks it is empty.
    log.warn(`avplay ${callback}`, reason, detail, this.player.describe());
    this.handlers.onError(reason, detail);
  }
}
