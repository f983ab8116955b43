/** How much of its budget the cache uses, and for what. */

import type { MessageKey } from '../../i18n/messages/en';
import { decimal } from '../../i18n/punctuation';
import { translate } from '../../i18n/translate';
import type { CacheCategory } from '../../services/cache/cache-record';
import type { CacheUsage } from '../../services/cache/cache-storage';
import { clamp } from '../../services/clamp';
import { html, type SafeMarkup } from '../toolkit/html';

/**
 * The order here is the order on the page. As a `Record` over `CacheCategory` it must name every
 * category, or it doesn't compile.
 */
const LABELS: Record<CacheCategory, MessageKey> = {
  playlist: 'settings.playlists',
  epg: 'settings.epg',
  catalog: 'settings.moviesSeriesMediaData',
  subtitle: 'settings.onlineSubtitles',
  health: 'settings.channelHealth',
};

/** The circle's length is 100, so that a share in percent is the length of its arc. */
const RADIUS = 100 / (2 * Math.PI);

export function cacheUsageMarkup({ total, categories, budgetBytes }: CacheUsage): SafeMarkup {
  const [used, budget] = [formatBytes(total.bytes), formatBytes(budgetBytes)];
  // A dash pattern of "25.0 100" draws a quarter of the circle, and the gap of 100 is long enough
  // to leave the rest empty.
  const circle = (name: string, dashes: string) =>
    html`<circle class="${name}" cx="20" cy="20" r="${RADIUS}" stroke-dasharray="${dashes}"/>`;
  return html`<div class="cache-ring" role="img" aria-label="${used} / ${budget}">
      <svg viewBox="0 0 40 40" aria-hidden="true">${circle('cache-track', 'none')}${circle(
        'cache-used',
        `${usedShare(total.bytes, budgetBytes)} 100`,
      )}</svg>
      <p><b>${used}</b> / ${budget}</p>
    </div>
    <dl class="cache-parts">${Object.entries(LABELS).map(
      ([category, label]) =>
        html`<div><dt>${translate(label)}</dt><dd>${formatBytes(
          categories[category as CacheCategory].bytes,
        )}</dd></div>`,
    )}</dl>`;
}

/** In percent, with one decimal. */
export function usedShare(bytes: number, budget: number): string {
  // Without a budget the share is 0.0, which avoids a division by zero. More than the budget stays
  // at 100.0, so the arc never exceeds the circle; 1 of 3 bytes gives 33.3.
  return (budget > 0 ? clamp((bytes / budget) * 100, 0, 100) : 0).toFixed(1);
}

/** Three digits at most, as in 1.50 KiB or 12.3 MiB. */
export function formatBytes(bytes: number): string {
  const units = ['B', 'KiB', 'MiB', 'GiB'];
  let value = Math.max(0, bytes);
  let unit = 0;
  // Stops at the last unit, so 2048 GiB stays in GiB.
  while (value >= 1024 && unit < units.length - 1) {
    value /= 1024;
    unit++;
  }
  // Bytes are whole. 1536 bytes become 1.5 KiB and get two decimals, a value of 12.34 gets one,
  // and from 100 on there are none.
  const decimals = unit === 0 || value >= 100 ? 0 : value >= 10 ? 1 : 2;
  return `${decimal(value, decimals)} ${units[unit]}`;
}
