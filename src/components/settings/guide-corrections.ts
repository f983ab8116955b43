/** The editor of guide time corrections. It works on a copy, which only saving the page stores. */

import { CONFIG } from '../../config/config';
import { colon, listed } from '../../i18n/punctuation';
import { translate } from '../../i18n/translate';
import { channelStore } from '../../services/channels/channel-store';
import { clamp } from '../../services/clamp';
import { epgStore } from '../../services/guide/epg-store';
import { formatEpgOffset, formatHours } from '../../services/guide/guide-offset';
import { type EpgSource, withOwnGuide } from '../../services/playlist/channel';
import {
  isSourceEnabled,
  type PlaylistSource,
  sourceDisplayName,
} from '../../services/sources/playlist-source';
import { StorageService } from '../../services/storage/storage-service';
import { query } from '../toolkit/elements';
import {
  type ControlOption,
  controlValue,
  disabledDropdownMarkup,
  dropdownMarkup,
} from '../toolkit/form-controls';
import { html, type SafeMarkup } from '../toolkit/html';

/**
 * 1440, the length at which the example's time wraps round.
 */
const DAY_MINUTES = 24 * 60;
/** The time of day that the example moves. */
const EXAMPLE = 20 * 60;

/**
 * `offsets` is replaced, never changed in place, so the record that came from storage stays as it
 * was. Which guide a button acts on is read from the dropdown at that moment, not kept in a field.
 */
export class GuideCorrections {
  /** Guide address to minutes, as the page shows them. */
  offsets: Record<string, number> = {};

  constructor(private readonly page: HTMLElement) {}

  /** From what is stored. */
  markup(): SafeMarkup {
    // Drops corrections that weren't saved, so it belongs to drawing the page; `refresh` redraws
    // and keeps them.
    this.offsets = StorageService.getEpgOffsets();
    return html`<div class="epg-offset-editor">${this.editor(StorageService.getEpgUrl())}</div>`;
  }

  /** The viewer types another guide address. */
  refresh(manualUrl: string): void {
    // The typed address is passed as the preferred one too, so its guide is chosen if the list has
    // it. Outside the page nothing happens.
    const element = query('.epg-offset-editor', this.page);
    if (element) element.innerHTML = this.editor(manualUrl, manualUrl).value;
  }

  activate({ dataset }: HTMLElement): boolean {
    // Compared with undefined because an attribute without a value reads as an empty string, which
    // is falsy. A delta is text and becomes a number: "-30" at a correction of 60 gives 30.
    if (dataset.offsetReset !== undefined) this.setOffset(0);
    else if (dataset.offsetDelta !== undefined) this.setOffset(this.current + Number(dataset.offsetDelta));
    else return false;
    return true;
  }

  /** Shows the correction of the guide that is chosen now. */
  update(): void {
    // Changes only the texts, so the buttons and the dropdown remain the same elements.
    const value = query('[data-offset-reset]', this.page);
    const example = query('.offset-example', this.page);
    if (value) value.textContent = formatEpgOffset(this.current);
    if (example) example.textContent = exampleText(this.current);
  }

  /**
   * The address of the chosen guide, or an empty string when there is none.
   */
  private get url(): string {
    return controlValue(query('#epg-offset-source', this.page)) ?? '';
  }

  private get current(): number {
    return this.offsets[this.url] ?? 0;
  }

  private setOffset(minutes: number): void {
    const limit = CONFIG.EPG.OFFSET_MAX_MINUTES;
    // Takes out the entry of this guide; it is put back below only if there is something to store.
    const { [this.url]: _former, ...others } = this.offsets;
    const bounded = clamp(minutes, -limit, limit);
    // A correction of 0 has no entry, which `current` reads as 0 again. With a limit of 720, going
    // from 710 by 30 gives 740 and is stored as 720. Without an address no entry is added.
    this.offsets = this.url && bounded ? { ...others, [this.url]: bounded } : others;
    this.update();
  }

  private editor(manualUrl: string, preferredUrl = ''): SafeMarkup {
    const sources = StorageService.getPlaylists();
    const guides = guideChoices(manualUrl, sources);
    // Falls back to the first guide, and is undefined when there are no guides; then the dropdown
    // and the buttons are drawn disabled.
    const chosen = guides.find(({ url }) => url === preferredUrl) ?? guides[0];
    const minutes = (chosen && this.offsets[chosen.url]) ?? 0;
    const step = CONFIG.EPG.OFFSET_STEP_MINUTES;
    const button = (attribute: SafeMarkup, label: string, name: string) =>
      html`<button type="button" class="control-button offset-button" ${attribute} aria-label="${name}"
        ${chosen ? html`data-focusable` : html`disabled`}>${label}</button>`;
    return html`${
      chosen
        ? dropdownMarkup('epg-offset-source', guideLabels(guides, sources), chosen.url)
        : disabledDropdownMarkup('epg-offset-source', translate('settings.manualXmltv'))
    }<div class="offset-controls">
      ${button(html`data-offset-delta="${-step}"`, '-', translate('settings.offsetEarlier'))}
      ${button(html`data-offset-reset`, formatEpgOffset(minutes), translate('settings.offsetReset'))}
      ${button(html`data-offset-delta="${step}"`, '+', translate('settings.offsetLater'))}
    </div><p class="offset-example">${exampleText(minutes)}</p>`;
  }
}

/** The guides of enabled sources, and the viewer's own. */
function guideChoices(manualUrl: string, sources: readonly PlaylistSource[]): readonly EpgSource[] {
  // A guide shared by an enabled and a disabled source stays, with only the enabled one as its
  // owner. One left without owners is dropped. The guides are copied, so those of the store keep
  // their full lists.
  const enabled = new Set(sources.filter(isSourceEnabled).map(({ id }) => id));
  const named = channelStore.epgSources
    .map((guide) => ({ ...guide, playlistIds: guide.playlistIds.filter((id) => enabled.has(id)) }))
    .filter(({ playlistIds }) => playlistIds.length > 0);
  return withOwnGuide(named, manualUrl);
}

/** The name that a guide gives itself, else its sources; what guides share is told apart by their owners. */
function guideLabels(guides: readonly EpgSource[], sources: readonly PlaylistSource[]): ControlOption[] {
  // Two guides that both call themselves "News", from A and B, become "News · A" and "News · B".
  // If both come from A, they become "News · A · EPG 1" and "News · A · EPG 2".
  const entries = guides.map((guide) => {
    const owner = ownerOf(guide, sources);
    const name = epgStore.getSourceName(guide.url);
    return { url: guide.url, base: name ?? owner, full: name ? `${name} · ${owner}` : owner };
  });
  return entries.map((entry) => {
    // The entry finds itself as well, so a length of 1 means that no other guide has this name.
    const alike = entries.filter(({ base }) => base === entry.base);
    if (alike.length === 1) return { value: entry.url, label: entry.base };
    const isUnique = alike.filter(({ full }) => full === entry.full).length === 1;
    return {
      value: entry.url,
      label: isUnique ? entry.full : `${entry.full} · EPG ${alike.indexOf(entry) + 1}`,
    };
  });
}

function ownerOf({ kind, playlistIds }: EpgSource, sources: readonly PlaylistSource[]): string {
  if (kind === 'manual') return translate('settings.manualXmltv');
  // Follows the order of the sources, not that of `playlistIds`. When no names result, a general
  // label stands in.
  const owners = sources.filter(({ id }) => playlistIds.includes(id)).map(sourceDisplayName);
  return listed(owners) || translate('settings.discoveredEpg');
}

function exampleText(minutes: number): string {
  // A whole day is added because `%` keeps a minus sign. At -1260 minutes, 1200 - 1260 + 1440 is
  // 1380, or 23:00; at +300 the sum is 2940, which leaves 60, or 01:00.
  const moved = (EXAMPLE + minutes + DAY_MINUTES) % DAY_MINUTES;
  return `${translate('settings.timeCorrectionExample')}${colon()}${formatHours(EXAMPLE)} -> ${formatHours(moved)}`;
}
