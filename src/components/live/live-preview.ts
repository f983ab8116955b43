/** What plays in the live list: the preview, the choice of a version, and the way to the full screen. */

import { translate } from '../../i18n/translate';
import { channelStore } from '../../services/channels/channel-store';
import { type RecentCatchupItem, recentlyWatched } from '../../services/channels/recently-watched';
import { formatClock } from '../../services/guide/guide-clock';
import type { CatchupInfo, Programme } from '../../services/guide/guide-types';
import type { LiveScope } from '../../services/stations/channel-selection';
import {
  type ChannelVersion,
  type ChannelVersionGroup,
  stationTitle,
} from '../../services/stations/station-versions';
import {
  chosenVersionOf,
  nextOn,
  nowOn,
  savePreferredVersion,
  stationName,
  stationOf,
  versionIndexes,
} from '../../services/stations/stations';
import { readLiveResolution, resolutionSize } from '../../services/streams/stream-resolutions';
import { channelPlate } from '../channels/channel-logos';
import { PLAY_OUTLINE_ICON } from '../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../toolkit/html';
import { showToast } from '../toolkit/toast';
import { ChannelVersionPicker } from './channel-version-picker';

export type PlaybackMode = 'mini' | 'full';

/** Plays a channel, or a programme of its archive; full screen unless asked otherwise. */
export type SelectChannel = (
  index: number,
  catchup?: CatchupInfo,
  scope?: LiveScope | null,
  mode?: PlaybackMode,
) => void;

export interface LivePreviewHandlers {
  readonly onChannelSelect: SelectChannel;
  /** Ends the playback of the preview. */
  onStopPreview(): void;
  /** Something else plays, or nothing. */
  onChange(): void;
  /** What was watched last is to be looked up again. */
  onArchiveGone(): void;
  /** The list that a channel is chosen from. */
  scope(): LiveScope;
}

export class LivePreview {
  readonly picker = new ChannelVersionPicker();
  /** The channel played last: where the viewer is in the list, also after it has stopped. */
  playingIndex = -1;
  /** Start of the archive programme that plays, in ms. */
  playingCatchupStart: number | null = null;
  private shownIndex = -1;
  /** What the player says for want of a picture. */
  private message = '';
  /** The viewer has seen the channel on the full screen: OK now offers its other versions. */
  private returnedFromFullscreen = false;
  /** Ends when the viewer chooses something else, or goes elsewhere, before the archive has answered. */
  private choice = new AbortController();

  constructor(private readonly handlers: LivePreviewHandlers) {}

  /** The channel in the preview; -1 for none. */
  get previewIndex(): number {
    return this.shownIndex;
  }

  set previewIndex(index: number) {
    if (index === this.shownIndex) return;
    this.shownIndex = index;
    this.handlers.onChange();
  }

  /** While the list is on the screen, nothing plays but the preview, if that has a picture. */
  isPlaying(index: number): boolean {
    return index >= 0 && index === this.previewIndex && !this.message;
  }

  /** Told by the player, whatever started it. */
  setPlaying(index: number, catchupStart: number | null, message: string): void {
    if (message !== this.message) {
      this.message = message;
      this.handlers.onChange();
    }
    this.playingIndex = index;
    this.playingCatchupStart = catchupStart;
    // Another version may have taken over, and a changed list gives channels new places.
    if (this.previewIndex >= 0 && catchupStart === null) this.previewIndex = index;
  }

  /** Back from the full screen: a channel goes on in the preview, a programme of the archive has ended. */
  prepareReturnFromPlayer(index: number): void {
    this.returnedFromFullscreen = true;
    if (this.playingCatchupStart !== null) {
      this.playingCatchupStart = null;
      this.previewIndex = -1;
    } else if (index >= 0) {
      this.playingIndex = index;
      this.previewIndex = index;
    }
  }

  /** False when there is no preview to end. */
  stopMiniPreview(): boolean {
    if (this.previewIndex < 0) return false;
    this.previewIndex = -1;
    this.returnedFromFullscreen = false;
    this.handlers.onStopPreview();
    return true;
  }

  // Starting channels

  playFull(index: number): void {
    if (index < 0) return;
    this.forgetChoice();
    this.returnedFromFullscreen = false;
    this.playingIndex = index;
    this.handlers.onChannelSelect(index, undefined, this.handlers.scope(), 'full');
  }

  /** The first OK previews a channel, the second enlarges it. */
  playLivePreviewOrFull(index: number): void {
    if (index === this.previewIndex) this.playFull(index);
    else this.playMini(index);
  }

  /** As `playLivePreviewOrFull`, for a station with however many versions. */
  activateLiveGroup(station: ChannelVersionGroup): void {
    const { versions, primary } = station;
    const hasChoice = versions.length > 1;
    if (versions.some(({ globalIndex }) => globalIndex === this.previewIndex)) {
      if (this.returnedFromFullscreen && hasChoice) this.openVersionPicker(station);
      else this.playFull(this.previewIndex);
      this.returnedFromFullscreen = false;
    } else if (!hasChoice) {
      this.playMini(primary.globalIndex);
    } else {
      const version = chosenVersionOf(station);
      if (version) this.playVersion(station, version, 'mini');
      else this.openVersionPicker(station);
    }
  }

  /** Goes on where the viewer left a programme of the archive. */
  async playRecentCatchup(item: RecentCatchupItem): Promise<void> {
    const { onArchiveGone, onChannelSelect, scope } = this.handlers;
    this.forgetChoice();
    const { signal } = this.choice;
    const catchup = await recentlyWatched.catchupInfo(item);
    if (signal.aborted) return;
    const index = channelStore.placeOf(item.channel);
    if (!catchup || index < 0) {
      showToast(translate('channel.catchupUnavailable'));
      onArchiveGone();
      return;
    }
    this.stopMiniPreview();
    this.playingIndex = index;
    this.playingCatchupStart = item.progress.progStart;
    onChannelSelect(index, catchup, scope());
  }

  /** A programme whose archive hasn't answered yet doesn't start any more. */
  forgetChoice(): void {
    this.choice.abort();
    this.choice = new AbortController();
  }

  // The versions of a station

  openPreviewVersionPicker(): void {
    const station = stationOf(this.previewIndex);
    if (station && station.versions.length > 1) this.openVersionPicker(station);
  }

  /** Over the player; false when the station has no other version. */
  openPlayerVersionPicker(index: number): boolean {
    const station = stationOf(index);
    if (!station || station.versions.length < 2) return false;
    const own = station.versions.findIndex(({ globalIndex }) => globalIndex === index);
    this.pickVersion(station, own, 'full');
    return true;
  }

  private openVersionPicker(station: ChannelVersionGroup): void {
    const { versions, primary } = station;
    const current = versions.findIndex(
      (version) => version.globalIndex === this.previewIndex || version === primary,
    );
    this.pickVersion(station, Math.max(0, current), 'mini');
  }

  private pickVersion(station: ChannelVersionGroup, current: number, mode: PlaybackMode): void {
    this.picker.show(stationTitle(station), station.versions, current, {
      onPick: (version) => this.playVersion(station, version, mode),
    });
  }

  private playVersion(station: ChannelVersionGroup, version: ChannelVersion, mode: PlaybackMode): void {
    savePreferredVersion(station, version);
    const index = channelStore.placeOf(version.channel);
    if (index < 0) return;
    if (mode === 'mini') this.playMini(index);
    else this.playFull(index);
  }

  private playMini(index: number): void {
    this.forgetChoice();
    this.returnedFromFullscreen = false;
    this.playingIndex = index;
    this.previewIndex = index;
    this.handlers.onChannelSelect(index, undefined, this.handlers.scope(), 'mini');
  }

  // The pane

  /** The picture's place, what is on now and next, and the station's versions. */
  markup(): SafeMarkup {
    const isShown = channelStore.getByIndex(this.previewIndex) !== null;
    return html`<div class="preview-pane" data-key="channel-preview" data-nav-container>
      <div class="preview-video focus-ring-only" data-key="mini-video" ${isShown ? html`data-focusable data-mini-fullscreen` : null}>
        <div class="preview-slot" data-mini-video-slot>${
          isShown
            ? this.message && html`<p class="preview-message" role="status">${this.message}</p>`
            : html`<span class="preview-glyph">${raw(PLAY_OUTLINE_ICON)}</span>
                <p class="preview-empty">${translate('channel.previewEmpty')}</p>`
        }</div>
      </div>
      ${isShown ? infoMarkup(this.previewIndex) : null}
    </div>`;
  }
}

function infoMarkup(index: number): SafeMarkup {
  const channel = channelStore.getByIndex(index)!;
  const name = stationName(index);
  const { length: versions } = versionIndexes(index);
  const now = nowOn(index);
  const next = nextOn(index);
  return html`<div class="preview-info" data-key="preview-info">
    <div class="preview-heading">
      ${channelPlate(channel, name)}
      <div>
        <h2 class="preview-name" dir="auto">${name}</h2>
        <span class="preview-resolution" data-preview-resolution>${resolutionSize(readLiveResolution(channel))}</span>
      </div>
    </div>
    ${now ? programmeMarkup('now', translate('player.now'), now) : null}
    ${next ? programmeMarkup('next', translate('player.next'), next) : null}
    <div class="preview-foot" data-key="preview-foot">
      ${
        versions > 1
          ? html`<button type="button" class="preview-versions" data-key="mini-versions" data-focusable
              data-mini-versions tabindex="-1">${translate('channel.changeVersion', { count: versions })}</button>`
          : null
      }
      <p>${translate('channel.previewHint')}</p>
    </div>
  </div>`;
}

function programmeMarkup(when: 'now' | 'next', label: string, { start, stop, title }: Programme): SafeMarkup {
  return html`<div class="preview-programme is-${when}" data-key="preview-${when}">
    <span class="preview-when">${label}</span>
    <span class="preview-time">${formatClock(start)} – ${formatClock(stop)}</span>
    <p class="preview-title" dir="auto">${title}</p>
  </div>`;
}
