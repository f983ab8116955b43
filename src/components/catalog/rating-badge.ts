/** What the film database's viewers think of a title. */

import { decimal } from '../../i18n/punctuation';
import type { TitleGroup } from '../../services/catalog/title-group';
import { html, type SafeMarkup } from '../toolkit/html';

/** Up to 10; 0 when nobody has rated it. */
export function ratingValue({ voteAverage }: Pick<TitleGroup, 'voteAverage'>): number {
  return voteAverage > 0 && voteAverage <= 10 ? voteAverage : 0;
}

/** Nothing for a title without a rating. */
export function ratingBadgeMarkup(title: Pick<TitleGroup, 'voteAverage'>): SafeMarkup {
  const rating = ratingValue(title);
  if (rating === 0) return html``;
  const value = oneDecimal(rating);
  return html`<span class="catalog-rating" title="TMDB" aria-label="TMDB ${value} / 10">${value}<svg viewBox="0 0 24 24"
    aria-hidden="true" fill="currentColor"><path d="M12 2.6l2.8 6.5 7 .6-5.3 4.6 1.6 6.9-6.1-3.7-6.1 3.7 1.6-6.9L2.2 9.7l7-.6z"/></svg></span>`;
}

/** 7.25 is 7.3: of two tenths that are equally near, the larger one. */
export function oneDecimal(value: number): string {
  return decimal(Math.round(Number((value * 10).toFixed(6))) / 10, 1);
}
