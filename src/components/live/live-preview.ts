/** What plays out of the live list: the preview, the choice of a version, and the way to the full screen. */

import { translate } from '../../i18n/translate';
import { type RecentCatchupItem, recentlyWatched } from '../../services/channels/recently-watched';
import type { CatchupInfo } from '../../services/guide/guide-types';
import {
  type ChannelVersion,
  type ChannelVersionGroup,
  stationTitle,
} from '../../services/stations/station-versions';
import { chosenVersionOf, preferVersion } from '../../services/stations/stations';
import { showToast } from '../toolkit/toast';
import { ChannelVersionPicker } from './channel-version-picker';
import type { ListContents } from './list-contents';
import type { LiveScope } from './live-scope';

export type PlaybackMode = 'mini' | 'full';

/** Plays a channel, or a programme of its archive; full screen unless asked otherwise. */
export type SelectChannel = (
  index: number,
  catchup?: CatchupInfo,
  scope?: LiveScope | null,
  mode?: PlaybackMode,
) => void;

export interface LivePreviewContext {
  readonly contents: Pick<ListContents, 'scope' | 'isRaw' | 'stationOf'>;
  readonly play: SelectChannel;
  /** Ends the playback of the preview. */
  readonly stop: () => void;
  readonly render: (full?: boolean) => void;
}

export class LivePreview {
  /** The channel played last: where the viewer is in the list, also after it has stopped. */
  playingIndex = -1;
  /** Start of the archive programme that plays, in ms. */
  playingCatchupStart: number | null = null;
  previewIndex = -1;
  readonly picker = new ChannelVersionPicker();
  /** The viewer has seen the channel on the full screen: OK now offers its other versions. */
  private returnedFromFullscreen = false;

  constructor(private readonly context: LivePreviewContext) {}

  /** While the list is on the screen, nothing plays but the preview. */
  isPlaying(index: number): boolean {
    return index >= 0 && index === this.previewIndex;
  }

  setPlaying(index: number, catchupStart: number | null): void {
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
    this.context.render(false);
  }

  /** False when there is no preview to end. */
  stopMiniPreview(): boolean {
    if (this.previewIndex < 0) return false;
    this.previewIndex = -1;
    this.returnedFromFullscreen = false;
    this.context.stop();
    return true;
  }

  enlarge(): void {
    if (this.previewIndex >= 0) this.playFull(this.previewIndex);
  }

  playFull(index: number): void {
    this.returnedFromFullscreen = false;
    this.playingIndex = index;
    this.context.play(index, undefined, this.context.contents.scope, 'full');
  }

  /** The first OK previews a channel, the second enlarges it. */
  playLivePreviewOrFull(index: number): void {
    if (this.context.contents.isRaw || index === this.previewIndex) this.playFull(index);
    else this.playMini(index);
  }

  /** As `playLivePreviewOrFull`, for a station with however many versions. */
  activateLiveGroup(station: ChannelVersionGroup): void {
    const { versions, primary } = station;
    const hasChoice = versions.length > 1;
    if (versions.some(({ globalIndex }) => globalIndex === this.previewIndex)) {
      if (this.returnedFromFullscreen && hasChoice) this.openVersionPicker(station);
      else this.enlarge();
      this.returnedFromFullscreen = false;
    } else if (!hasChoice) {
      this.playLivePreviewOrFull(primary.globalIndex);
    } else {
      const version = chosenVersionOf(station);
      if (version) this.playLiveVersion(station, version, 'mini');
      else this.openVersionPicker(station);
    }
  }

  openPreviewVersionPicker(): void {
    const station = this.context.contents.stationOf(this.previewIndex);
    if (station && station.versions.length > 1) this.openVersionPicker(station);
  }

  /** Over the player; false when the station has no other version. */
  openPlayerVersionPicker(index: number): boolean {
    const station = this.context.contents.stationOf(index);
    if (!station || station.versions.length < 2) return false;
    const own = station.versions.findIndex(({ globalIndex }) => globalIndex === index);
    this.pickVersion(station, own, 'full');
    return true;
  }

  /** Goes on where the viewer left a programme of the archive. */
  async playRecentCatchup(item: RecentCatchupItem): Promise<void> {
    const { contents, play, render } = this.context;
    const catchup = await recentlyWatched.catchupInfo(item);
    if (!catchup) {
      showToast(translate('channel.catchupUnavailable'));
      render();
      return;
    }
    this.stopMiniPreview();
    this.playingIndex = item.channelIndex;
    this.playingCatchupStart = item.progress.progStart;
    play(item.channelIndex, catchup, contents.scope);
  }

  private openVersionPicker(station: ChannelVersionGroup): void {
    const { versions, primary } = station;
    const current = versions.findIndex(
      (version) => version.globalIndex === this.previewIndex || version === primary,
    );
    this.pickVersion(station, Math.max(0, current), 'mini');
  }

  private pickVersion(station: ChannelVersionGroup, current: number, mode: PlaybackMode): void {
    const onPick = (version: ChannelVersion) => this.playLiveVersion(station, version, mode);
    this.picker.show(stationTitle(station), station.versions, current, onPick, () => {});
  }

  private playLiveVersion(station: ChannelVersionGroup, version: ChannelVersion, mode: PlaybackMode): void {
    preferVersion(station, version);
    if (mode === 'mini') this.playMini(version.globalIndex);
    else this.playFull(version.globalIndex);
  }

  private playMini(index: number): void {
    const { contents, play, render } = this.context;
    this.returnedFromFullscreen = false;
    this.playingIndex = index;
    this.previewIndex = index;
    play(index, undefined, contents.scope, 'mini');
    render(false);
  }
}
