/** The sources as the settings page shows them, and the records that come of what the viewer typed there. */

import { translate } from '../../i18n/translate';
import {
  hostLabel,
  isSourceEnabled,
  newPlaylistId,
  type PlaylistSource,
  sourceDisplayName,
} from '../../services/sources/playlist-source';
import {
  matchesXtreamAccount,
  normalizeLiveOutput,
  normalizeXtreamBaseUrl,
  parseXtreamPlaylistUrl,
  typedCredentials,
  type XtreamCredentials,
} from '../../services/streams/xtream-urls';
import { query, queryAll } from '../toolkit/elements';
import {
  controlButtonMarkup,
  controlValue,
  dropdownMarkup,
  type TextFieldOptions,
  textFieldMarkup,
} from '../toolkit/form-controls';
import { html, type SafeMarkup } from '../toolkit/html';
import { addressFieldMarkup, fieldAddress } from './address-field';

/**
 * The kind doubles as the tail of a CSS class: 'ok' gives is-ok, 'err' gives is-err, and an empty
 * kind adds no class.
 */
export interface StatusText {
  text: string;
  kind: 'ok' | 'err' | '';
}

/**
 * A card without a status still draws its empty status line, because showStatus fills the line
 * that is there and does nothing where it is absent.
 */
const NO_STATUS: StatusText = { text: '', kind: '' };

// Drawing

export function xtreamCardMarkup(source: PlaylistSource): SafeMarkup {
  const { id, name, url, xtream } = source;
  const formats = [
    { value: 'ts', label: translate('settings.streamFormatTs') },
    { value: 'm3u8', label: translate('settings.streamFormatHls') },
    { value: 'auto', label: translate('settings.streamFormatAuto') },
  ];
  // The id carries the source's own id, so several account cards can stand on one page. On saving,
  // accountOf finds the control by its class within the card instead.
  const format = dropdownMarkup(`xtream-output-${id}`, formats, normalizeLiveOutput(xtream?.liveOutput));
  // The name is shown through sourceDisplayName and can therefore differ from the stored one;
  // accountOf compares against that same form before it takes the text for a new name.
  return cardMarkup(source, 'xtream', NO_STATUS, [
    field('name', translate('settings.label'), {
      value: name ? sourceDisplayName({ name, url }) : '',
      placeholder: translate('settings.myProvider'),
      name: translate('settings.accountLabel'),
    }),
    field('url', translate('settings.serverUrl'), { value: url, placeholder: 'http://host:port' }),
    field('username', translate('settings.username'), { value: xtream?.username ?? '' }),
    field('password', translate('settings.password'), { value: xtream?.password ?? '', type: 'password' }),
    fieldRow(translate('settings.streamFormat'), format),
  ]);
}

export function playlistEntryMarkup(source: PlaylistSource, status: StatusText = NO_STATUS): SafeMarkup {
  const { name = '', url } = source;
  return cardMarkup(source, 'url', status, [
    field('name', translate('settings.name'), {
      value: name,
      placeholder: translate('settings.myPlaylist'),
      name: translate('settings.playlistName'),
    }),
    fieldRow(
      translate('settings.url'),
      addressFieldMarkup(html`data-field="url"`, {
        value: url,
        placeholder: 'http://…/playlist.m3u',
        name: translate('settings.playlistUrl'),
      }),
    ),
  ]);
}

/**
 * The data-enabled value written here is what withEnabledFlag reads on saving, so the page itself
 * holds the switch's state until then. The other lines only make that state visible.
 */
export function setSwitch(button: HTMLElement, isOn: boolean): void {
  button.dataset.enabled = String(isOn);
  button.setAttribute('aria-pressed', String(isOn));
  button.textContent = translate(isOn ? 'settings.on' : 'settings.off');
  button.closest('.source-card')?.classList.toggle('is-off', !isOn);
}

export function showStatus(card: HTMLElement, { text, kind }: StatusText): void {
  const status = query('.source-status', card);
  if (!status) return;
  status.textContent = text;
  // Replaces the whole class list, so the class of an earlier outcome goes without being removed
  // by name; any other class put on this element would go too.
  status.className = `source-status ${kind && `is-${kind}`}`;
}

function cardMarkup(
  source: PlaylistSource,
  kind: 'xtream' | 'url',
  status: StatusText,
  fields: readonly SafeMarkup[],
): SafeMarkup {
  const isOn = isSourceEnabled(source);
  const label = translate(kind === 'xtream' ? 'settings.kindXtream' : 'settings.kindPlaylistLink');
  // readSources depends on these two attributes: data-source-entry picks how a card is read, and
  // data-id ties it to its stored record.
  return html`<div class="settings-group source-card ${isOn ? '' : 'is-off'}" data-source-entry="${kind}"
    data-id="${source.id}">
    ${fields}
    <div class="source-foot">
      ${controlButtonMarkup(html`data-source-action="check"`, translate('settings.check'))}
      ${controlButtonMarkup(html`data-source-action="remove"`, translate('common.remove'))}
      <p class="source-status ${status.kind && `is-${status.kind}`}" data-status-for="${source.id}"
        role="status">${status.text}</p>
    </div>
    ${sourceHeadMarkup(label, isOn)}
  </div>`;
}

/** What kind of source it is, and its switch. */
export function sourceHeadMarkup(kind: string, isOn: boolean): SafeMarkup {
  return html`<div class="source-head"><span class="source-kind">${kind}</span><button type="button"
    class="source-switch" data-source-action="switch" data-enabled="${isOn}" data-focusable
    aria-pressed="${isOn}">${translate(isOn ? 'settings.on' : 'settings.off')}</button></div>`;
}

function field(name: string, label: string, options: TextFieldOptions): SafeMarkup {
  // The options are spread last, so a name given in them replaces the visible label as the field's
  // name.
  return fieldRow(label, textFieldMarkup(html`data-field="${name}"`, { name: label, ...options }));
}

function fieldRow(label: string, control: SafeMarkup): SafeMarkup {
  return html`<div class="source-field"><span class="source-field-label">${label}</span>${control}</div>`;
}

// Reading

/** What stands in a field, without blanks around it. */
export function fieldText(card: HTMLElement, name: string): string {
  return fieldOf(card, name)?.value.trim() ?? '';
}

/** The login that an account's card holds; a password may begin or end with a blank. */
export function cardCredentials(card: HTMLElement): XtreamCredentials | null {
  const password = fieldOf(card, 'password')?.value ?? '';
  return typedCredentials(fieldText(card, 'url'), fieldText(card, 'username'), password);
}

export function cardPlaylistUrl(card: HTMLElement): string {
  const url = fieldOf(card, 'url');
  return url ? fieldAddress(url) : '';
}

export interface SourceRecords {
  sources: PlaylistSource[];
  /** Links that turned out to be accounts. */
  converted: number;
  /** Cards of links that give the same channels as an account, with its name. */
  doubles: { card: HTMLElement; account: string }[];
}

/**
 * The list to store; incomplete cards are left out. What is stored already keeps its place, and its very text where
 * nothing that counts has changed: the cached channels are bound to both.
 *
 * @param drawn the sources that the cards were made of; what came from elsewhere, or has changed since, stays
 */
export function readSources(
  page: HTMLElement,
  stored: readonly PlaylistSource[],
  drawn: readonly PlaylistSource[],
): SourceRecords {
  // Stored sources that no drawn one equals in every compared value pass through here, including
  // one whose id was drawn but whose content has changed since. Uploads can only survive by this
  // way, as just the account and link cards are read below; an upload listed in drawn would be
  // dropped. A drawn source whose card was removed is in neither group and so disappears.
  const others = stored
    .filter((source) => !drawn.some((former) => isSameSource(former, source)))
    .map((source) => uploadAsSwitched(source, page));
  // A card whose source has changed in the store since it was drawn is passed over: the stored
  // version wins, and the same id can't end up in the list twice.
  const cardsOf = (kind: string) =>
    queryAll(`[data-source-entry="${kind}"]`, page).filter(
      (card) => !others.some(({ id }) => id === card.dataset.id),
    );
  const accounts = cardsOf('xtream').flatMap((card) => accountOf(card, stored) ?? []);
  const links: PlaylistSource[] = [];
  const doubles: SourceRecords['doubles'] = [];
  // Taken before the loop adds to accounts, so that the difference at the end counts converted
  // links alone: two account cards and one converted link give 3 - 2 = 1.
  const typed = accounts.length;
  for (const card of cardsOf('url')) {
    const url = cardPlaylistUrl(card);
    if (!url) continue;
    // Only links kept so far are counted, so after one kept link an unnamed one gets number 2,
    // however many were converted in between.
    const name =
      fieldText(card, 'name') || translate('settings.playlistDefault', { number: links.length + 1 });
    // The accounts grow during this loop, so a second link to an account that an earlier link was
    // turned into is found here as well. A double is reported but still kept among the links; only
    // a link that matches no account can be converted.
    const known = accounts.find((account) => belongsTo(url, account));
    const login = known ? null : parseXtreamPlaylistUrl(url);
    if (known) doubles.push({ card, account: sourceDisplayName(known) });
    if (login) accounts.push(accountRecord(card, name, login));
    else links.push(withEnabledFlag(card, { id: idOf(card), name, url, source: 'url' }));
  }
  // Position counted from 1, so that "not found" (-1 + 1 = 0) is falsy and becomes Infinity, while
  // the first stored source gets 1 and keeps its place. A converted link keeps its card's id and
  // with it its place.
  const place = ({ id }: PlaylistSource) => stored.findIndex((source) => source.id === id) + 1 || Infinity;
  // Equal places are tested first because Infinity - Infinity is NaN, which is no usable order.
  // The sort is stable, so new sources follow the stored ones with links before accounts.
  const sources = [...links, ...accounts, ...others]
    .sort((a, b) => (place(a) === place(b) ? 0 : place(a) - place(b)))
    .map((source) => stored.find((former) => isSameSource(former, source)) ?? source);
  return { sources, converted: accounts.length - typed, doubles };
}

/** Whether two records give the same channels under the same name. */
export function isSameSource(a: PlaylistSource, b: PlaylistSource): boolean {
  return sourceSignature(a) === sourceSignature(b);
}

function sourceSignature(source: PlaylistSource): string {
  const { id, name, url, xtream } = source;
  // Compared in normalized form, so a stored format that is merely written differently doesn't
  // count as a change.
  const output = source.source === 'xtream' && normalizeLiveOutput(xtream?.liveOutput);
  // JSON keeps the borders between the values: "a" and "bc" don't equal "ab" and "c", as they
  // would when simply joined. An absent value is written as null, and whether the source is on
  // goes through isSourceEnabled instead of the raw flag.
  return JSON.stringify([id, name, url, isSourceEnabled(source), xtream?.username, xtream?.password, output]);
}

/** Whether a link gives the channels of this account. */
export function belongsTo(url: string, { url: baseUrl, xtream }: PlaylistSource): boolean {
  // The password takes no part: a link with the same server and username belongs to the account
  // even if its password differs. A source without a login never matches.
  return xtream !== undefined && matchesXtreamAccount(url, { baseUrl, username: xtream.username });
}

function accountOf(card: HTMLElement, stored: readonly PlaylistSource[]): PlaylistSource | null {
  const login = cardCredentials(card);
  // An account without a usable login is left out of the list, which is how the incomplete cards
  // drop out.
  if (!login) return null;
  const liveOutput = normalizeLiveOutput(controlValue(query('.dropdown', card)));
  const former = stored.find(({ id }) => id === card.dataset.id);
  const shown = fieldText(card, 'name');
  // A name that is only the address shows as a word of it; that is no new name.
  const name = former?.name && shown === sourceDisplayName(former) ? former.name : shown;
  // An emptied name falls back to a label made from the server address. The format chosen on the
  // card is put after the login's own values and replaces any format among them.
  return accountRecord(card, name || hostLabel(login.baseUrl), {
    ...login,
    liveOutput,
  });
}

/**
 * Both typed accounts and converted links end here, so address and format are normalized whichever
 * way the login came.
 */
function accountRecord(card: HTMLElement, name: string, login: XtreamCredentials): PlaylistSource {
  const { baseUrl, username, password } = login;
  return withEnabledFlag(card, {
    id: idOf(card),
    name,
    url: normalizeXtreamBaseUrl(baseUrl),
    source: 'xtream',
    xtream: { username, password, liveOutput: normalizeLiveOutput(login.liveOutput) },
  });
}

/** Only "off" is written down. */
function withEnabledFlag(card: HTMLElement, source: PlaylistSource): PlaylistSource {
  // A card without a switch counts as on, since only the exact text "false" turns a source off.
  const isOff = query('[data-enabled]', card)?.dataset.enabled === 'false';
  return isOff ? { ...source, enabled: false } : source;
}

/** Of a file that was sent here the page changes only whether it is on. */
function uploadAsSwitched(source: PlaylistSource, page: HTMLElement): PlaylistSource {
  // Sources of another kind get an empty list, find no card and are returned untouched.
  const cards = source.source === 'upload' ? queryAll('[data-source-entry="upload"]', page) : [];
  const card = cards.find(({ dataset }) => dataset.id === source.id);
  if (!card) return source;
  // The old flag has to go first, because withEnabledFlag can add "off" but never take it away: an
  // upload stored with enabled false and now switched on would otherwise stay off.
  const { enabled: _before, ...upload } = source;
  return withEnabledFlag(card, upload);
}

function idOf({ dataset }: HTMLElement): string {
  // An empty id counts as none too. Each call for such a card asks for another id, so a record
  // should take its id from here just once.
  return dataset.id || newPlaylistId();
}

function fieldOf(card: HTMLElement, name: string): HTMLInputElement | null {
  // The name goes into the selector as it is, so it must be a plain word like the ones used in the
  // markup above.
  return query<HTMLInputElement>(`[data-field="${name}"]`, card);
}
