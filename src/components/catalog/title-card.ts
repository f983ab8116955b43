/** The card of a film or series, wherever titles stand side by side: its poster with what is known of it, and its name. */

import { translate, translatePlural } from '../../i18n/translate';
import { episodeBadge } from '../../services/catalog/episode-names';
import { distinctVersions, type TitleGroup } from '../../services/catalog/title-group';
import { posterUrl, titleYear } from '../../services/catalog/title-pictures';
import type { ResumePoint } from '../../services/storage/user-data-records';
import { BOOKMARK_ICON } from '../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../toolkit/html';
import { progressBar } from '../toolkit/progress-bar';
import { poster } from './poster';
import { ratingBadgeMarkup } from './rating-badge';

/** From one card of a row to the next. */
export const HOME_CARD_STRIDE = 208;
const HOME_GRID_COLUMNS = 8;
const HOME_GRID_ROW_STRIDE = 370;
/** Cards over the whole screen: what a `LongList` has to know of them. */
export const CARD_GRID = {
  columns: { count: HOME_GRID_COLUMNS, pitch: HOME_CARD_STRIDE },
  pitch: HOME_GRID_ROW_STRIDE,
  glides: true,
  assumedSize: 846,
  overscan: 2,
};

export interface TitleCardOptions {
  /** What the screen needs at the card: its key, its place, what it opens. */
  attributes: SafeMarkup;
  isFocused?: boolean;
  /** It is in sight or one step away: its picture comes first. */
  isNear?: boolean;
  /** Only on the home, the grids and in the search. */
  hasVersionCount?: boolean;
  /** Only in the search, where titles of the same name stand side by side. */
  hasYear?: boolean;
  /** It is on the watchlist. */
  isListed?: boolean;
  /** Its place in a ranking, such as "7.". */
  rank?: string;
  /** Where it goes on. */
  resume?: ResumePoint;
}

export function titleCard(title: TitleGroup, options: TitleCardOptions): SafeMarkup {
  const { attributes, isFocused = false, hasYear, rank, ...marks } = options;
  const year = hasYear && titleYear(title);
  return html`<div class="title-card focus-on-picture${isFocused ? ' focused' : ''}" data-focusable ${attributes}>
    <div class="title-card-art">${titleCardArt(title, marks)}</div>
    <div class="title-card-name">${rank ? html`<span class="title-card-rank">${rank}</span> ` : null}${title.displayName}${year ? html` <span class="title-card-year">${year}</span>` : null}</div>
  </div>`;
}

/** Stands at the end of a row and leads to all that it has; `name` is the row's, where its heading is out of sight. */
export function viewAllCard(
  count: number | string,
  { attributes, isFocused, name }: Pick<TitleCardOptions, 'attributes' | 'isFocused'> & { name?: string },
): SafeMarkup {
  return html`<div class="view-all${isFocused ? ' focused' : ''}" data-focusable ${attributes}>
    <span class="view-all-label">${translate('genre.viewAll', { count })}</span>
    ${name && html`<span class="view-all-row">${name}</span>`}
  </div>`;
}

/** The poster and what lies on it. */
export function titleCardArt(
  title: TitleGroup,
  {
    isNear,
    hasVersionCount,
    isListed,
    resume,
  }: Omit<TitleCardOptions, 'attributes' | 'isFocused' | 'hasYear' | 'rank'>,
): SafeMarkup {
  const count = distinctVersions(title.versions).length;
  const episode = resume && episodeBadge(resume);
  return html`${poster(posterUrl(title), title.displayName, isNear)}
    ${ratingBadgeMarkup(title)}
    ${isListed ? html`<span class="title-card-listed">${raw(BOOKMARK_ICON)}</span>` : null}
    <span class="title-card-notes ${resume ? 'is-above-bar' : ''}">
      ${episode && html`<span class="title-card-note">${episode.code}</span>`}
      ${hasVersionCount && count > 0 ? html`<span class="title-card-note">${translatePlural('genre.versions', count)}</span>` : null}
    </span>
    ${resume && progressBar(watchedPercent(resume))}`;
}

function watchedPercent({ position, duration }: Pick<ResumePoint, 'position' | 'duration'>): number {
  return duration > 0 ? Math.min(100, (100 * position) / duration) : 0;
}
