/** Lets the viewer choose one of a station's versions. */

import { translate } from '../../i18n/translate';
import { channelHealth } from '../../services/health/channel-health';
import { sourceDisplayName } from '../../services/sources/playlist-source';
import type { ChannelVersion } from '../../services/stations/station-grouper';
import { StorageService } from '../../services/storage/storage-service';
import {
  readLiveResolution,
  resolutionClassPart,
  resolutionLabel,
} from '../../services/streams/stream-resolutions';
import { ChoiceDialog } from '../toolkit/choice-dialog';
import { html, type SafeMarkup } from '../toolkit/html';
import type { KeyAction } from '../toolkit/key-action';
import { dialogMarkup } from '../toolkit/overlay-element';

const UHD_LABEL = /\b(?:UHD|4K|8K|2160P|3840P|ULTRA HD)\b/i;

/** The sharpest versions first, otherwise in their order. */
export function orderVersionsForPicker(versions: readonly ChannelVersion[]): ChannelVersion[] {
  const isUhd = ({ label }: ChannelVersion) => UHD_LABEL.test(label);
  return [...versions.filter(isUhd), ...versions.filter((version) => !isUhd(version))];
}

export class ChannelVersionPicker {
  private versions: readonly ChannelVersion[] = [];
  private onPick: ((version: ChannelVersion) => void) | null = null;
  /** The cancel row is the first, the versions follow. */
  private readonly dialog = new ChoiceDialog('', {
    onChoose: (row) => this.pick(this.versions[row - 1]),
    onBack: () => this.hide(),
  });

  get visible(): boolean {
    return this.dialog.visible;
  }

  /** `current` is the position in `versions` that plays or is previewed; the picker opens on it. */
  show(
    title: string,
    versions: readonly ChannelVersion[],
    current: number,
    { onPick }: { onPick(version: ChannelVersion): void },
  ): void {
    this.versions = orderVersionsForPicker(versions);
    this.onPick = onPick;
    const sources = differingSources(versions);
    const rows = this.versions.map((version, index) => versionRow(version, index, sources));
    const markup = html`<p class="channel-version-hint">${translate('channel.chooseVersion')}</p>
      <p class="channel-version-explanation">${translate('channel.chooseVersionHint')}</p>
      <div class="channel-version-list">
        <button type="button" class="channel-version-option channel-version-close" data-version-close><span
          class="channel-version-label">${translate('common.cancel')}</span></button>
        ${rows}
      </div>`;
    this.dialog.show(dialogMarkup(title, markup), Math.max(0, this.versions.indexOf(versions[current]!)) + 1);
  }

  hide(): void {
    this.dialog.hide();
    this.onPick = null;
  }

  /** True while the picker is open: nothing behind it reacts to a key. */
  handleAction(action: KeyAction): boolean {
    return this.dialog.handleAction(action);
  }

  private pick(version: ChannelVersion | undefined): void {
    const { onPick } = this;
    this.hide();
    if (version) onPick?.(version);
  }
}

/** @param sources their names by id, when the versions come from several */
function versionRow(
  { channel, label, groupName }: ChannelVersion,
  index: number,
  sources: ReadonlyMap<string, string>,
): SafeMarkup {
  const failed = channelHealth.getRecord(channel)?.status === 'unavailable';
  const picture = resolutionClassPart(resolutionLabel(readLiveResolution(channel)));
  const origin = [groupName, sources.get(channel.playlistIds[0]!)].filter(Boolean).join(' · ');
  return html`<button type="button" class="channel-version-option" data-version-idx="${index}">
    <span class="channel-version-label" dir="auto">${label}</span>
    ${failed ? html`<span class="channel-version-failed">${translate('channel.versionFailed')}</span>` : null}
    ${origin && html`<span class="channel-version-group" dir="auto">${origin}</span>`}
    ${picture && html`<span class="channel-version-resolution">${picture}</span>`}
  </button>`;
}

/** The names of their sources by id, when there are several: their groups are often called the same. */
function differingSources(versions: readonly ChannelVersion[]): ReadonlyMap<string, string> {
  const ids = new Set(versions.map(({ channel }) => channel.playlistIds[0]));
  if (ids.size < 2) return new Map();
  return new Map(StorageService.getPlaylists().map((source) => [source.id, sourceDisplayName(source)]));
}
