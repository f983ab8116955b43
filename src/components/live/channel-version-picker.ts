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
import { closeBoxButton } from '../toolkit/close-box';
import { html, type SafeMarkup } from '../toolkit/html';
import type { KeyAction } from '../toolkit/key-action';
import { isBesideDialog, OverlayElement } from '../toolkit/overlay-element';

const UHD_LABEL = /\b(?:UHD|4K|8K|2160P|3840P|ULTRA HD)\b/i;

/** The sharpest versions first, otherwise in their order. */
export function orderVersionsForPicker(versions: readonly ChannelVersion[]): ChannelVersion[] {
  const isUhd = ({ label }: ChannelVersion) => UHD_LABEL.test(label);
  return [...versions.filter(isUhd), ...versions.filter((version) => !isUhd(version))];
}

export class ChannelVersionPicker {
  private title = '';
  private versions: readonly ChannelVersion[] = [];
  /** The names of their sources by id, when there are several: their groups are often called the same. */
  private sources: ReadonlyMap<string, string> = new Map();
  /** 0 is the cancel row, the versions follow. */
  private focusIdx = 1;
  private onPick: ((version: ChannelVersion) => void) | null = null;
  private readonly overlay = new OverlayElement(
    'channel-version-picker',
    (target) => {
      const row = rowAt(target);
      if (row) this.pick(row - 1);
      else if (row === 0 || isBesideDialog(target) || target.closest('[data-box-close]')) this.hide();
    },
    (target) => this.focus(rowAt(target) ?? this.focusIdx),
  );

  get visible(): boolean {
    return this.overlay.visible;
  }

  /** `current` is the position in `versions` that plays or is previewed; the picker opens on it. */
  show(
    title: string,
    versions: readonly ChannelVersion[],
    current: number,
    { onPick }: { onPick(version: ChannelVersion): void },
  ): void {
    this.title = title;
    this.versions = orderVersionsForPicker(versions);
    this.sources = differingSources(versions);
    this.focusIdx = Math.max(0, this.versions.indexOf(versions[current]!)) + 1;
    this.onPick = onPick;
    this.overlay.show();
    this.render();
    this.overlay.revealFocused();
  }

  hide(): void {
    this.overlay.hide();
    this.onPick = null;
  }

  /** True while the picker is open: nothing behind it reacts to a key. */
  handleAction(action: KeyAction): boolean {
    if (!this.visible) return false;
    if (action === 'up') this.moveFocus(-1);
    else if (action === 'down') this.moveFocus(1);
    else if (action === 'back') this.hide();
    else if (action === 'select') {
      if (this.focusIdx === 0) this.hide();
      else this.pick(this.focusIdx - 1);
    }
    return true;
  }

  private moveFocus(delta: number): void {
    const rows = this.versions.length + 1;
    this.focus((this.focusIdx + delta + rows) % rows);
    this.overlay.revealFocused();
  }

  private focus(row: number): void {
    if (row === this.focusIdx) return;
    this.focusIdx = row;
    this.render();
  }

  private pick(index: number): void {
    const { onPick } = this;
    const version = this.versions[index];
    this.hide();
    if (version) onPick?.(version);
  }

  private render(): void {
    this.overlay.draw(html`<div class="channel-version-dialog" data-box role="dialog">
      ${closeBoxButton()}
      <h2 class="channel-version-title" dir="auto">${this.title}</h2>
      <p class="channel-version-hint">${translate('channel.chooseVersion')}</p>
      <p class="channel-version-explanation">${translate('channel.chooseVersionHint')}</p>
      <div class="channel-version-list">
        <button type="button" class="channel-version-option channel-version-close ${this.mark(0)}"
          data-version-close><span class="channel-version-label">${translate('common.cancel')}</span></button>
        ${this.versions.map((version, index) => this.renderVersion(version, index))}
      </div>
    </div>`);
  }

  private renderVersion({ channel, label, groupName }: ChannelVersion, index: number): SafeMarkup {
    const failed = channelHealth.getRecord(channel)?.status === 'unavailable';
    const picture = resolutionClassPart(resolutionLabel(readLiveResolution(channel)));
    const origin = [groupName, this.sources.get(channel.playlistIds[0]!)].filter(Boolean).join(' · ');
    return html`<button type="button" class="channel-version-option ${this.mark(index + 1)}"
      data-version-idx="${index}">
      <span class="channel-version-label" dir="auto">${label}</span>
      ${failed ? html`<span class="channel-version-failed">${translate('channel.versionFailed')}</span>` : null}
      ${origin && html`<span class="channel-version-group" dir="auto">${origin}</span>`}
      ${picture && html`<span class="channel-version-resolution">${picture}</span>`}
    </button>`;
  }

  private mark(row: number): string {
    return row === this.focusIdx ? 'focused' : '';
  }
}

function differingSources(versions: readonly ChannelVersion[]): ReadonlyMap<string, string> {
  const ids = new Set(versions.map(({ channel }) => channel.playlistIds[0]));
  if (ids.size < 2) return new Map();
  return new Map(StorageService.getPlaylists().map((source) => [source.id, sourceDisplayName(source)]));
}

/** As the focus counts them. */
function rowAt(target: Element): number | null {
  if (target.closest('[data-version-close]')) return 0;
  const version = target.closest('[data-version-idx]')?.getAttribute('data-version-idx');
  return version ? Number(version) + 1 : null;
}
