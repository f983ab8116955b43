/** The tools that refresh, clear or reset what is stored. They act at once, and what can't be undone asks first. */

import type { MessageKey } from '../../i18n/messages/en';
import { translate } from '../../i18n/translate';
import { cacheUsage, clearAllCaches } from '../../services/cache/cache-storage';
import {
  catalogIndexRefreshNeed,
  clearCatalogIndexCaches,
  keepSavedTitles,
  rebuildCatalogIndex,
} from '../../services/catalog/catalog-index';
import { channelCustomization } from '../../services/channels/channel-customization';
import { channelStore } from '../../services/channels/channel-store';
import { channelCorrection, correctChannel } from '../../services/guide/channel-times';
import { epgStore } from '../../services/guide/epg-store';
import { channelHealth } from '../../services/health/channel-health';
import { createLogger } from '../../services/log/logger';
import { sourceDisplayName } from '../../services/sources/playlist-source';
import { activeXtreamAccount, xtreamAccounts } from '../../services/sources/xtream-accounts';
import { StorageService } from '../../services/storage/storage-service';
import { clearPopularLogos } from '../../services/tmdb/popular-logos';
import { clearTitleCaches } from '../../services/tmdb/title-cache';
import { html, type SafeMarkup } from '../toolkit/html';
import { showToast } from '../toolkit/toast';
import { cacheUsageMarkup } from './cache-usage';
import type { HealthCheck } from './health-check';
import { buttonMarkup, groupMarkup, rowMarkup } from './setting-row';
import type { SettingsView } from './settings-view';

/** A tool whose button asks before it acts. */
interface Tool {
  /**
   * The three keys are translated when the prompt opens, not when the tool is defined.
   */
  title: MessageKey;
  message: MessageKey;
  confirm: MessageKey;
  /**
   * Nobody waits for the result, so a tool that works asynchronously has to catch its own errors,
   * as `clearCache` and `resetApp` do.
   */
  run(): unknown;
}

const logger = createLogger('Settings');

/**
 * `activate` finds a tool by the id of its button and shows the prompt; the tool runs only from
 * there, on confirmation. Refreshing is apart from the table, since it needs no question.
 */
export class DataTools {
  /** By the id of the button. */
  private readonly tools: Readonly<Record<string, Tool>> = {
    'reset-customization': {
      title: 'settings.resetCustomizationTitle',
      message: 'settings.resetCustomizationMessage',
      confirm: 'common.reset',
      run: resetCustomization,
    },
    'clear-recently-watched': {
      title: 'settings.clearRecentTitle',
      message: 'settings.clearRecentMessage',
      confirm: 'common.clear',
      run: () => {
        StorageService.clearRecentlyWatched();
        showToast(translate('settings.recentCleared'));
      },
    },
    'clear-watchlist': {
      title: 'settings.clearWatchlistTitle',
      message: 'settings.clearWatchlistMessage',
      confirm: 'common.clear',
      run: clearWatchlist,
    },
    'clear-cache': {
      title: 'settings.clearCacheTitle',
      message: 'settings.clearCacheMessage',
      confirm: 'common.clear',
      // An arrow function, so that `this` is still the instance when the prompt calls it.
      run: () => this.clearCache(),
    },
    'reset-app': {
      title: 'settings.resetAppTitle',
      message: 'settings.resetAppMessage',
      confirm: 'common.reset',
      run: () => this.resetApp(),
    },
  };

  constructor(
    private readonly view: SettingsView,
    private readonly health: HealthCheck,
  ) {}

  /**
   * The cache row starts with a loading text. `showCacheUsage` fills it and needs the row to be in
   * the page by then. The watchlist row is offered only with an active account, because an empty
   * name is falsy.
   */
  markup(): SafeMarkup {
    const account = accountName();
    return html`${groupMarkup([
      rowMarkup(
        { title: translate('channel.recentlyWatched'), hint: translate('settings.clearRecentDescription') },
        buttonMarkup('clear-recently-watched', translate('settings.clearRecentlyWatched'), 'is-danger'),
      ),
      account &&
        rowMarkup(
          {
            title: translate('common.watchlist'),
            hint: translate('settings.clearWatchlistDescription', { account }),
          },
          buttonMarkup('clear-watchlist', translate('settings.clearWatchlist'), 'is-danger'),
        ),
    ])}${groupMarkup([
      html`<div class="settings-row" id="cache-usage">${translate('common.loading')}</div>`,
      rowMarkup(
        { title: '' },
        html`${buttonMarkup('refresh-data', translate('settings.refreshAll'))}${buttonMarkup(
          'clear-cache',
          translate('settings.clearCache'),
          'is-danger',
        )}`,
      ),
    ])}${groupMarkup(
      rowMarkup(
        { title: translate('settings.resetApp'), hint: translate('settings.resetAppDescription') },
        buttonMarkup('reset-app', translate('common.reset'), 'is-danger'),
      ),
    )}`;
  }

  /** False when the element isn't one of these tools. */
  activate({ id }: HTMLElement): boolean {
    // The indexes are rebuilt in the background, and nothing here waits for them. The guide is
    // expired before the handler is asked to reload.
    if (id === 'refresh-data') {
      void refreshCatalogIndexes();
      epgStore.expire();
      this.view.handlers.onSave('reload');
      return true;
    }
    // An own key is required, so an element whose id is `constructor` isn't taken for a tool.
    const tool = Object.hasOwn(this.tools, id) ? this.tools[id] : undefined;
    if (!tool) return false;
    // The answer true means that the prompt was shown, not that the tool has run. Every message is
    // given the account name, whether its text uses it or not.
    this.view.confirmationPrompt.show({
      title: translate(tool.title),
      message: translate(tool.message, { account: accountName() }),
      confirmLabel: translate(tool.confirm),
      cancelLabel: translate('common.cancel'),
      onConfirm: () => void tool.run(),
      onCancel: () => {},
    });
    return true;
  }

  /**
   * Reads the usage and replaces the content of the row. A failed read is logged and leaves a
   * hyphen, so the loading text doesn't stay.
   */
  async showCacheUsage(): Promise<void> {
    let panel = html`-`;
    try {
      panel = cacheUsageMarkup(await cacheUsage());
    } catch (error) {
      logger.warn(
        'Cache usage read failed',
        'event=persistence.cache.accounting.read.failed',
        'operation=read',
        'surface=settings',
        error,
      );
    }
    this.view.redraw('#cache-usage', panel);
  }

  /**
   * Stops the check, secures the saved titles, then clears. If one of these steps fails, those
   * after it are skipped and the viewer gets the failure message.
   */
  private async clearCache(): Promise<void> {
    try {
      await this.health.cancel(); // it would fill its cache again
      // Has to precede `forgetFetched`, which clears the catalog index caches. Since each call is
      // awaited, a failure for one account keeps the clearing from starting at all.
      for (const { id } of xtreamAccounts()) {
        await keepSavedTitles(id, 'movies');
        await keepSavedTitles(id, 'series');
      }
      await forgetFetched();
      showToast(translate('settings.cacheCleared'));
    } catch (error) {
      logger.error(
        'Cache clear failed',
        'event=persistence.cache.clear.failed',
        'operation=clear',
        'scope=all',
        'surface=settings',
        error,
      );
      showToast(translate('settings.cacheClearFailed'));
    }
    // After success and failure alike, because a clearing that failed midway may have changed the
    // sizes too.
    await this.showCacheUsage();
  }

  /** Ends with a new start of the page. */
  private async resetApp(): Promise<void> {
    // The check is awaited first, so that it writes nothing after the reset. Only a failure shows
    // a message, as success starts the page anew.
    try {
      await this.health.cancel();
      await this.view.handlers.onSave('reset');
    } catch (error) {
      logger.error('App reset failed', 'event=persistence.reset.failed', 'operation=clear', error);
      showToast(translate('settings.resetFailed'));
    }
  }
}

/** What is stored and kept in memory of all that can be fetched again. */
export async function forgetFetched(): Promise<void> {
  // If this rejects, none of the calls below run, and the error goes to the caller.
  await clearAllCaches();
  clearTitleCaches();
  clearCatalogIndexCaches();
  clearPopularLogos();
  channelHealth.reset();
}

/** Of the account whose watchlist is offered; empty without one. */
function accountName(): string {
  const account = activeXtreamAccount();
  return account ? sourceDisplayName(account) : '';
}

function clearWatchlist(): void {
  const account = activeXtreamAccount();
  // Without an active account nothing is cleared and no message appears.
  if (!account) return;
  StorageService.clearWatchlist(account.id);
  showToast(translate('settings.watchlistCleared', { account: sourceDisplayName(account) }));
}

/** The parental locks stay. */
function resetCustomization(): void {
  // The keys come from the overrides, so this has to run before the reset below. `Object.keys`
  // makes a list of its own, which stays the same even if `correctChannel` changes the record
  // during the loop.
  for (const key of Object.keys(channelCustomization.record.overrides)) {
    if (channelCorrection(key)) correctChannel(key, null);
  }
  channelCustomization.reset();
  // After the reset, so that the store works from the customization as it is now.
  channelStore.applyCustomization();
  showToast(translate('settings.customizationReset'));
}

/** One after another in the background, those first that the viewer lacks altogether. */
async function refreshCatalogIndexes(): Promise<void> {
  const active = activeXtreamAccount();
  // The active account comes first: the comparison gives 1 when only `b` is active, which puts `b`
  // ahead. The sort is stable, so the others keep their order.
  const accounts = xtreamAccounts().sort((a, b) => Number(b.id === active?.id) - Number(a.id === active?.id));
  // The needs are asked for all at once, and the result still follows the order of accounts, films
  // before series. A question that fails counts as missing, so that index is rebuilt too.
  const indexes = await Promise.all(
    accounts.flatMap((account) =>
      (['movies', 'series'] as const).map(async (kind) => ({
        account,
        kind,
        need: await catalogIndexRefreshNeed(account, kind).catch(() => 'missing'),
      })),
    ),
  );
  // Any other need is left out. If the active account's films are due and another account lacks
  // its series, those series come first; within one need the active account leads.
  const wanted = ['missing', 'due'].flatMap((need) => indexes.filter((index) => index.need === need));
  for (const { account, kind } of wanted) {
    // A failure is caught for each index, so the loop goes on with the next one.
    await rebuildCatalogIndex(account, kind).catch((error) =>
      logger.warn(
        'Catalog index refresh failed',
        'event=catalog.index.refresh.failed',
        `kind=${kind}`,
        error,
      ),
    );
  }
}
