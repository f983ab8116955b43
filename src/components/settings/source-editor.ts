/** The editor of the viewer's sources. What is changed here stays on the page until it is saved. */

import { translate } from '../../i18n/translate';
import { channelStore } from '../../services/channels/channel-store';
import { createLogger } from '../../services/log/logger';
import { FetchTextError, fetchText } from '../../services/net/fetch-text';
import { demoSource, isDemoOffered } from '../../services/sources/demo-source';
import {
  newPlaylistId,
  type PlaylistSource,
  sourceDisplayName,
} from '../../services/sources/playlist-source';
import { StorageService } from '../../services/storage/storage-service';
import { askForAccount } from '../../services/xtream/xtream-client';
import { accountProblem, type XtreamAccountInfo } from '../../services/xtream/xtream-records';
import { query, queryAll } from '../toolkit/elements';
import { html, type SafeMarkup } from '../toolkit/html';
import type { SpatialNavigator } from '../toolkit/spatial-navigator';
import { showToast } from '../toolkit/toast';
import { buttonMarkup, rowMarkup } from './setting-row';
import {
  belongsTo,
  cardCredentials,
  cardPlaylistUrl,
  fieldText,
  playlistEntryMarkup,
  type StatusText,
  setSwitch,
  showStatus,
  xtreamCardMarkup,
} from './source-cards';

/**
 * A link check asks for no more than 64 KiB. Running over the cap still counts as success in
 * checkLink, so a long playlist needn't be loaded whole to be found working.
 */
const LINK_CHECK_MAX_BYTES = 64 * 1024;
const LINK_CHECK_TIMEOUT_MS = 10_000;
const PLAYLIST_OPENINGS = ['#EXTM3U', '#EXTINF'];

const log = createLogger('Settings');

/**
 * The cards in the page hold the edits: adding, removing and switching change only the DOM, and
 * addDemo is the one path here that writes to storage. The markup has to be inside nav.container
 * before activate runs, because the lookups go through that container and several of them take the
 * element for granted.
 */
export class SourceEditor {
  /** The sources that the page was drawn with. */
  drawn: readonly PlaylistSource[] = [];
  /** The last check of each card: a second press starts anew. */
  private readonly checks = new WeakMap<HTMLElement, AbortController>();

  constructor(
    private readonly nav: SpatialNavigator,
    private readonly handlers: { onDemoAdded(): void },
  ) {}

  /**
   * Uploaded sources get no card and aren't in drawn, but they do count in sources.length, so a
   * viewer who has only uploads is shown neither the empty hint nor the demo row.
   */
  markup(): SafeMarkup {
    const sources = StorageService.getPlaylists();
    const accounts = sources.filter(({ source }) => source === 'xtream');
    const links = sources.filter(({ source }) => source !== 'xtream' && source !== 'upload');
    this.drawn = [...accounts, ...links];
    return html`<h3 class="settings-group-title">${translate('settings.yourServices')}</h3>
      <div id="service-entries">
        <div id="xtream-entries">${accounts.map(xtreamCardMarkup)}</div>
        <div id="playlist-entries">${links.map((link) => playlistEntryMarkup(link, linkStatus(link, accounts)))}</div>
        ${sources.length === 0 ? emptyHint() : null}
      </div>
      <div id="service-add">${addMenu(false)}</div>
      ${
        sources.length === 0 && isDemoOffered()
          ? rowMarkup(
              { title: translate('settings.tryDemo'), hint: translate('settings.tryDemoHint') },
              buttonMarkup('try-demo', translate('settings.tryDemo')),
            )
          : null
      }`;
  }

  /**
   * Returns false for an element that isn't a control of this editor, so that the caller can try
   * elsewhere. The data attribute goes before the id because a card's buttons are repeated in
   * every card, while an id names one element.
   */
  activate(element: HTMLElement): boolean {
    const card = element.closest<HTMLElement>('.source-card');
    switch (element.dataset.sourceAction ?? element.id) {
      case 'add-service':
        this.showAddMenu(true);
        // The focus can move only after the redraw: showAddMenu replaces the button that was
        // pressed, and the new one doesn't exist before.
        this.nav.focus(this.find('#add-xtream'));
        return true;
      case 'add-service-cancel':
        this.showAddMenu(false);
        this.nav.focus(this.find('#add-service'));
        return true;
      case 'add-xtream':
        this.add('#xtream-entries', xtreamCardMarkup({ ...newSource(), source: 'xtream' }));
        return true;
      case 'add-playlist': {
        // The number is worked out before the card is inserted, so the new link doesn't count
        // itself.
        const name = translate('settings.playlistDefault', { number: this.nextPlaylistNumber() });
        this.add('#playlist-entries', playlistEntryMarkup({ ...newSource(), name }));
        return true;
      }
      case 'try-demo':
        this.addDemo();
        return true;
      case 'switch':
        // Only the exact text "false" turns the switch on; any other value, a missing one
        // included, turns it off.
        setSwitch(element, element.dataset.enabled === 'false');
        return true;
      case 'check':
        if (card) void this.check(card);
        return true;
      case 'remove':
        if (card) this.remove(card);
        return true;
    }
    return false;
  }

  private add(listId: string, markup: SafeMarkup): void {
    this.showAddMenu(false);
    const list = this.find(listId)!;
    list.insertAdjacentHTML('beforeend', markup.value);
    this.syncEmptyHint();
    // Read after the insertion, so the last child is the new card.
    const card = list.lastElementChild!;
    const field = query<HTMLInputElement>('.text-field', card);
    this.nav.focus(field, false);
    // preventScroll leaves the scrolling to scrollIntoView below, which brings the whole card into
    // view and not just its field.
    field?.focus({ preventScroll: true });
    field?.select(); // the name that it got gives way to the first letter
    card.scrollIntoView({ block: 'nearest' });
  }

  /** The focus goes to what stands in its place now. */
  private remove(card: HTMLElement): void {
    const cards = this.cards();
    // Looked up while the card is still in the list. Of three cards, removing the second leads to
    // the third, and removing the third leads back to the second. A lone card has no neighbour,
    // and the focus falls to the add button.
    const neighbour = cards[cards.indexOf(card) + 1] ?? cards[cards.indexOf(card) - 1];
    // A check that is still running would otherwise go on for a card that has left the page.
    this.checks.get(card)?.abort();
    card.remove();
    this.syncEmptyHint();
    this.nav.focus(neighbour ? query('[data-source-action="remove"]', neighbour) : this.find('#add-service'));
  }

  /**
   * Each press gets its own controller, and the one before is aborted first. Checks of different
   * cards don't disturb each other, since the map is keyed by the card.
   */
  private async check(card: HTMLElement): Promise<void> {
    this.checks.get(card)?.abort();
    const check = new AbortController();
    this.checks.set(card, check);
    showStatus(card, { text: translate('settings.checking'), kind: '' });
    const isAccount = card.dataset.sourceEntry === 'xtream';
    const status = await (isAccount ? checkAccount(card, check.signal) : checkLink(card, check.signal));
    // A check that was replaced may end after the newer one began; without this test its late
    // result would overwrite the newer status.
    if (!check.signal.aborted) showStatus(card, status);
  }

  private addDemo(): void {
    // The demo is appended to the stored sources, not to the cards, and is saved at once. When
    // storing fails, the viewer gets a toast and onDemoAdded isn't called.
    if (!StorageService.setPlaylists([...StorageService.getPlaylists(), demoSource()])) {
      showToast(translate('app.saveFailed'));
      return;
    }
    log.info('Demo account added', 'event=demo.added');
    this.handlers.onDemoAdded();
  }

  /** One more than the links there are, or than the highest number that a name bears. */
  private nextPlaylistNumber(): number {
    const links = this.cards().filter(({ dataset }) => dataset.sourceEntry === 'url');
    // A name of any other form counts as 0. Two links called "Playlist 7" and "News" give max(2,
    // 7, 0) + 1 = 8; with no links the result is 1.
    const numbers = links.map((card) => Number(/^Playlist (\d+)$/.exec(fieldText(card, 'name'))?.[1] ?? 0));
    return Math.max(links.length, ...numbers) + 1;
  }

  private showAddMenu(isOpen: boolean): void {
    this.find('#service-add')!.innerHTML = addMenu(isOpen).value;
  }

  /**
   * Counts the cards on the page, unsaved ones included, and may be called repeatedly: a hint that
   * is already there isn't added twice.
   */
  private syncEmptyHint(): void {
    const isEmpty = this.cards().length === 0;
    const hint = this.find('.source-empty');
    if (!isEmpty) hint?.remove();
    else if (!hint) this.find('#service-entries')!.insertAdjacentHTML('beforeend', emptyHint().value);
  }

  private cards(): HTMLElement[] {
    return queryAll('.source-card', this.nav.container);
  }

  private find(selector: string): HTMLElement | null {
    return query(selector, this.nav.container);
  }
}

function emptyHint(): SafeMarkup {
  return html`<p class="source-empty">${translate('settings.noServices')}</p>`;
}

function newSource(): PlaylistSource {
  return { id: newPlaylistId(), url: '' };
}

function addMenu(isOpen: boolean): SafeMarkup {
  if (!isOpen) return buttonMarkup('add-service', translate('settings.addService'));
  return html`${buttonMarkup('add-xtream', translate('settings.addXtream'))}
    ${buttonMarkup('add-playlist', translate('settings.addPlaylist'))}
    ${buttonMarkup('add-service-cancel', translate('common.cancel'))}`;
}

/** What is known of a link without asking its server. */
function linkStatus({ id, url }: PlaylistSource, accounts: readonly PlaylistSource[]): StatusText {
  const account = accounts.find((candidate) => belongsTo(url, candidate));
  const hasFailed = channelStore.missingReason(id) === 'failed';
  const texts = [
    ...(account ? [translate('settings.sameServiceAs', { name: sourceDisplayName(account) })] : []),
    ...(hasFailed ? [translate('settings.lastLoadFailed')] : []),
  ];
  // Both remarks can stand together, joined by a dot. Sharing a service with an account is only a
  // note; a failed load alone makes the status an error.
  return { text: texts.join(' · '), kind: hasFailed ? 'err' : '' };
}

async function checkLink(card: HTMLElement, signal: AbortSignal): Promise<StatusText> {
  const url = cardPlaylistUrl(card);
  if (!url) return { text: '', kind: '' };
  try {
    // The text itself is dropped: what matters is whether the call throws, and with which code.
    await fetchText(url, LINK_CHECK_MAX_BYTES, LINK_CHECK_TIMEOUT_MS, signal, PLAYLIST_OPENINGS);
  } catch (error) {
    const code = error instanceof FetchTextError ? error.code : 'unknown';
    if (code === 'http') {
      const { status = 0 } = error as FetchTextError;
      return { text: translate('settings.serverAnswered', { status }), kind: 'err' };
    }
    if (code === 'invalid_content') return { text: translate('settings.notAPlaylist'), kind: 'err' };
    // An error for size falls through to the success below. An aborted request may end up here
    // too, but check() then discards the status.
    if (code !== 'too_large') return { text: translate('settings.cannotReach'), kind: 'err' };
  }
  return { text: translate('settings.playlistWorks'), kind: 'ok' };
}

async function checkAccount(card: HTMLElement, signal: AbortSignal): Promise<StatusText> {
  const login = cardCredentials(card);
  if (!login) return { text: translate('settings.enterCredentials'), kind: 'err' };
  const account = await askForAccount(login, signal);
  // Leaves before the log lines, so a check that was replaced or whose card was removed isn't
  // logged as a failure.
  if (signal.aborted) return { text: '', kind: '' };
  if (!account) {
    log.warn(
      'Xtream verify failed — server unreachable or non-JSON',
      'event=xtream.verify.failed',
      'reason=request_failed',
    );
    return { text: translate('settings.verifyFailed'), kind: 'err' };
  }
  if (!account.auth) {
    log.warn(
      'Xtream verify rejected — credentials not accepted (auth 0)',
      'event=xtream.verify.rejected',
      'reason=credentials',
    );
    return { text: translate('settings.loginFailed'), kind: 'err' };
  }
  return describeAccount(account);
}

/** "Active · expires 2027-05-01 · 0/2 connections" */
function describeAccount(account: XtreamAccountInfo): StatusText {
  const { status, expiresAt, activeConnections: active, maxConnections: max } = account;
  // expiresAt is in seconds and Date wants milliseconds: 1809129600 becomes 2027-05-01, in UTC. A
  // missing value turns into NaN and so into an invalid date, on which toISOString would throw;
  // hasEnd guards against that and selects "never expires".
  const end = new Date((expiresAt ?? Number.NaN) * 1000);
  const hasEnd = Number.isFinite(end.getTime());
  const expiry = hasEnd
    ? translate('settings.expires', { date: end.toISOString().slice(0, 10) })
    : translate('settings.neverExpires');
  log.info('Xtream verify OK —', status, '| expires', expiry, '|', `${active}/${max}`, 'connections');
  const connections = translate('settings.connections', { active, max });
  // The server's own status word is shown when there is one, but the kind comes from
  // accountProblem, measured against the present time.
  return {
    text: [status || translate('settings.active'), expiry, connections].join(' · '),
    kind: accountProblem(account, Date.now()) ? 'err' : 'ok',
  };
}
