/** The health of all channels: what is known of it, and the check, which goes on while the viewer is elsewhere. */

import type { MessageKey } from '../../i18n/messages/en';
import { colon } from '../../i18n/punctuation';
import { translate } from '../../i18n/translate';
import { channelStore } from '../../services/channels/channel-store';
import { type ChannelHealthSummary, channelHealth } from '../../services/health/channel-health';
import { createLogger } from '../../services/log/logger';
import type { Channel } from '../../services/playlist/channel';
import { FrameDrawing } from '../toolkit/frame-drawing';
import { html, type SafeMarkup } from '../toolkit/html';
import { progressBar } from '../toolkit/progress-bar';
import { showToast } from '../toolkit/toast';
import { buttonMarkup, rowContentMarkup } from './setting-row';
import type { SettingsHandlers, SettingsView } from './settings-view';

/**
 * Each check has an object of its own, so a cancelled one that is still ending can't write into
 * the progress of its successor.
 */
interface RunningCheck {
  readonly controller: AbortController;
  progress: ChannelHealthSummary & { completed: number };
  /** Null while the check goes on. */
  pause: Pause | null;
}

/**
 * `over` settles once `end` is called; a pause is used once and then replaced.
 */
interface Pause {
  readonly over: Promise<void>;
  end(): void;
}

/**
 * Gives the order of the list; each status is both a key of the summary and part of a CSS class.
 */
const COUNTS = [
  ['healthy', 'channel.healthHealthy'],
  ['suspect', 'channel.healthSuspect'],
  ['unavailable', 'channel.healthUnavailable'],
  ['unknown', 'settings.channelHealthUnknown'],
] as const satisfies [keyof ChannelHealthSummary, MessageKey][];

const logger = createLogger('Settings');

/**
 * At most one check is current. `running` is what the panel shows, while `ended` follows the work
 * itself, which may outlast a cancellation. Changes of state request a drawing rather than draw
 * directly.
 */
export class HealthCheck {
  private running: RunningCheck | null = null;
  /** Settles when no check runs any more, cancelled ones included. */
  private ended = Promise.resolve();
  private readonly drawing = new FrameDrawing(() => this.view.redraw('#channel-health', this.panel()));

  private readonly actions: Readonly<Record<string, () => void>> = {
    'check-channel-health': () => this.start(),
    'pause-channel-health': () => this.togglePause(),
    'cancel-channel-health': () => void this.cancel(),
  };

  /**
   * The counts follow changes of health and of the channel list even when no check runs.
   */
  constructor(private readonly view: SettingsView) {
    channelHealth.onChange(() => this.drawing.request());
    channelStore.onChange(() => this.drawing.request());
  }

  markup(): SafeMarkup {
    return html`<div class="settings-row" id="channel-health">${this.panel()}</div>`;
  }

  activate({ id }: HTMLElement): boolean {
    this.actions[id]?.();
    // Draws what the action requested before returning, so the caller finds the new buttons in
    // place.
    this.drawing.flush();
    return Object.hasOwn(this.actions, id);
  }

  /** Completes when nothing of a check is written any more. */
  cancel(): Promise<void> {
    // Aborted before the pause ends, so that whatever the pause held up finds the signal already
    // aborted when it goes on.
    this.running?.controller.abort();
    this.running?.pause?.end(); // else it would wait for ever
    this.running = null;
    this.drawing.request();
    return this.ended;
  }

  private start(): void {
    const channels = channelStore.allChannels;
    // A second start during a check, paused or not, does nothing.
    if (this.running) return;
    if (!channels.length) {
      showToast(translate('settings.channelHealthEmpty'));
      return;
    }
    this.running = {
      controller: new AbortController(),
      progress: { ...channelHealth.getSummary(channels), completed: 0 },
      pause: null,
    };
    // The former promise is handed over as `before`, so the checks form a chain: the new one waits
    // for a cancelled one, and `ended` covers both.
    this.ended = this.run(this.running, channels, this.ended);
    this.drawing.request();
  }

  /** @param before an earlier check that was cancelled and may still be ending */
  private async run(check: RunningCheck, channels: readonly Channel[], before: Promise<void>): Promise<void> {
    const { signal } = check.controller;
    const quiet = new QuietTimes(this.view.handlers);
    try {
      await before;
      await channelHealth.checkAll(channels, {
        signal,
        // Waits for playback to end first, then for the viewer's own pause. `check.pause` is read
        // at each call, so a pause set later counts from the next call on.
        waitWhilePaused: async () => {
          const turn = await quiet.next();
          await check.pause?.over;
          return turn;
        },
        onProgress: (progress) => {
          check.progress = progress;
          this.drawing.request();
        },
      });
      // A cancelled check ends without a message, here and in the failure case.
      if (!signal.aborted) showToast(translate('settings.channelHealthComplete'));
    } catch (error) {
      logger.error('Channel health check failed', 'event=channel.health.check.failed', error);
      if (!signal.aborted) showToast(translate('settings.channelHealthFailed'));
    }
    // Reached after success, failure and cancellation, so the playback listener is removed each
    // time.
    quiet.end();
    // After a cancellation a newer check may already stand here, and it must not be cleared.
    if (this.running === check) this.running = null;
    this.drawing.request();
  }

  private togglePause(): void {
    const { running } = this;
    if (!running) return;
    // Ended before it is replaced: those who wait hold the old promise, which nothing else would
    // settle.
    running.pause?.end();
    running.pause = running.pause ? null : newPause();
    this.drawing.request();
  }

  private panel(): SafeMarkup {
    const { running } = this;
    // During a check its own progress is shown, otherwise a summary of what is known of all
    // channels.
    const counts = running?.progress ?? channelHealth.getSummary(channelStore.allChannels);
    const buttons = running
      ? html`${buttonMarkup('pause-channel-health', translate(running.pause ? 'common.continue' : 'common.pause'))}${buttonMarkup(
          'cancel-channel-health',
          translate('common.cancel'),
        )}`
      : buttonMarkup('check-channel-health', translate('settings.checkChannelHealth'));
    return html`${rowContentMarkup({ title: translate('settings.channelHealth') }, buttons)}
      ${running && progressMarkup(running.progress)}
      <ul class="health-counts">${COUNTS.map(
        ([status, label]) =>
          html`<li><span class="channel-health is-${status}"></span>${translate(
            label,
          )}${colon()}${counts[status]}</li>`,
      )}</ul>`;
  }
}

/** The times when nothing plays: many accounts allow but one stream at once, and that is the viewer's. */
class QuietTimes {
  /**
   * Belongs to the present quiet time and is aborted when playback starts.
   */
  private current = new AbortController();
  private wake = () => {};
  /** To be called when none is waited for any more. */
  readonly end: () => void;

  constructor(private readonly playback: Pick<SettingsHandlers, 'isIdle' | 'onPlayback'>) {
    // `onPlayback` returns the function that ends the subscription, which becomes `end`. An idle
    // player wakes the waiting call; otherwise the signal handed out is aborted.
    this.end = playback.onPlayback(() => {
      if (playback.isIdle()) this.wake();
      else this.current.abort();
    });
  }

  /** Settles in such a time; the signal ends with it. */
  async next(): Promise<AbortSignal> {
    // Asks again after each waking, since playback may have started anew before this goes on.
    while (!this.playback.isIdle()) await new Promise<void>((resolve) => (this.wake = resolve));
    // An aborted controller can't be used again, so the next quiet time needs a new one. Calls
    // within the same quiet time share a signal.
    if (this.current.signal.aborted) this.current = new AbortController();
    return this.current.signal;
  }
}

/**
 * The function given to `Promise` runs at once, so `end` is already the resolver on return.
 * Calling it twice does no harm.
 */
function newPause(): Pause {
  let end = () => {};
  const over = new Promise<void>((resolve) => {
    end = resolve;
  });
  return { over, end };
}

function progressMarkup({ completed, total }: RunningCheck['progress']): SafeMarkup {
  // Without channels the share is 0 instead of NaN; 3 of 8 is 37.5 and shows as 38.
  const percent = total ? Math.round((completed / total) * 100) : 0;
  return html`<div class="health-progress" data-key="health-progress">
    ${progressBar(percent)}
    <span>${translate('settings.channelHealthProgress', { completed, total })}</span>
  </div>`;
}
