/** What a title's page is made of besides its copies: the facts, and rows of people and other titles. */

import { translate } from '../../../i18n/translate';
import type { TitleGroup } from '../../../services/catalog/title-group';
import { type PersonTitle, profileImageUrl } from '../../../services/tmdb/person-details';
import type { TitlePerson } from '../../../services/tmdb/title-details';
import { html, type SafeMarkup } from '../../toolkit/html';
import { poster } from '../poster';
import { titleCard } from '../title-card';

export function detailSection(key: string, heading: string | SafeMarkup, row: SafeMarkup): SafeMarkup {
  return html`<section class="detail-section" data-key="${key}">
    <h2 class="detail-section-title">${heading}</h2>
    ${row}
  </section>`;
}

/**
 * @param prefix tells the cards of a title apart that stands in several rows
 * @param current the title whose page this is
 */
export function detailTitleRow(
  titles: readonly PersonTitle[],
  prefix = '',
  current: TitleGroup | null = null,
): SafeMarkup {
  const cards = titles.map(({ kind, group }) => {
    const key = ['detail-title', ...(prefix ? [prefix] : []), kind, group.key].join(':');
    const isCurrent = group.key === current?.key;
    return titleCard(group, {
      attributes: html`data-key="${key}" data-library-kind="${kind}" data-library-key="${group.key}"
        ${isCurrent ? html`aria-current="true"` : null}`,
    });
  });
  return html`<div class="detail-title-row" data-key="row">${cards}</div>`;
}

/** Of a person's card. */
export function personKey({ id, director }: TitlePerson): string {
  return `person:${id}:${director}`;
}

export function castRow(people: readonly TitlePerson[]): SafeMarkup {
  const cards = people.map(
    (person, index) => html`<div class="detail-person" data-focusable data-key="${personKey(person)}"
      data-person-index="${index}">
      <div class="detail-person-face">${poster(profileImageUrl(person.profilePath), person.name)}</div>
      <div class="detail-person-name">${person.name}</div>
      ${person.director ? html`<div class="detail-person-role">${translate('catalog.director')}</div>` : null}
    </div>`,
  );
  return html`<div class="detail-people" data-key="row">${cards}</div>`;
}

/** What is known of a title or a person; a dot stands between two on the same line. */
export function factsLine(facts: readonly string[]): SafeMarkup {
  return html`<p class="detail-facts" data-key="facts">${facts.filter(Boolean).map((fact) => html`<span>${fact}</span>`)}</p>`;
}

/** "42 min"; empty when it is unknown. */
export function lengthText(seconds: number): string {
  const count = Math.floor(seconds / 60);
  return count > 0 ? translate('catalog.minutes', { count }) : '';
}
