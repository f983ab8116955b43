/** An actor or director in place of a title's page: who it is, and what of theirs the viewer's library has. */

import { currentLocale, translate } from '../../../i18n/translate';
import type { CatalogKind } from '../../../services/catalog/catalog-index';
import {
  fetchPersonDetails,
  fetchPersonTitles,
  type PersonDetails,
  type PersonTitle,
  profileImageUrl,
} from '../../../services/tmdb/person-details';
import type { TitlePerson } from '../../../services/tmdb/title-details';
import { html, type SafeMarkup } from '../../toolkit/html';
import type { CatalogHost } from '../catalog-host';
import { poster } from '../poster';
import { FoldedText } from './folded-text';
import { detailSection, detailTitleRow, factsLine, personKey } from './title-rows';

const MAX_TITLES = 24;

/** Leaves room for the first row of titles, also beneath the largest text. */
const MAX_BIOGRAPHY_PX = 210;

export class PersonPanel {
  readonly biography = new FoldedText('person-bio', MAX_BIOGRAPHY_PX);
  /** Null while it is closed. */
  private person: TitlePerson | null = null;
  private details: PersonDetails | null = null;
  /** Null while they are looked for. */
  private known: readonly PersonTitle[] | null = null;
  /** False while only films or only series are known. */
  private knowsAll = false;

  /** @param versionId the copy whose page this is */
  constructor(
    private readonly host: CatalogHost,
    private readonly versionId: () => string,
  ) {}

  get isOpen(): boolean {
    return this.person !== null;
  }

  /** Of the card that opened it; empty while it is closed. */
  get key(): string {
    return this.person ? personKey(this.person) : '';
  }

  /** While they are looked for, and when nobody answers, the one that the viewer came from. */
  get titles(): readonly PersonTitle[] {
    return this.known ?? this.withCurrentFirst([]);
  }

  open(person: TitlePerson, signal: AbortSignal): void {
    this.close();
    this.person = person;
    this.load(signal);
  }

  close(): void {
    this.person = null;
    this.details = null;
    this.known = null;
    this.knowsAll = false;
    this.biography.forget();
  }

  /** Asks for what is still missing; also after the requests were ended before it came. */
  load(signal: AbortSignal): void {
    const { person, host } = this;
    const { account } = host;
    if (!person || !account) return;
    const isWanted = () => !signal.aborted && this.person === person && host.mode === 'detail';
    const loadDetails = async () => {
      const details = await fetchPersonDetails(person, signal).catch(() => null);
      if (!details || !isWanted()) return;
      this.details = details;
      host.page.renderDetail();
    };
    const show = (titles: readonly PersonTitle[]) => {
      if (!isWanted()) return;
      this.known = titles;
      host.page.renderDetail();
    };
    const loadTitles = async () => {
      const showSome = (titles: readonly PersonTitle[]) => show(this.withCurrentFirst(titles));
      const titles = await fetchPersonTitles(person, account, signal, showSome).then(
        (found) => this.withCurrentFirst(found),
        () => this.titles,
      );
      this.knowsAll ||= isWanted();
      show(titles);
    };
    if (!this.details) void loadDetails();
    if (!this.knowsAll) void loadTitles();
  }

  markup(): SafeMarkup | null {
    const { person, details, biography } = this;
    if (!person) return null;
    const { name, birthday = '', placeOfBirth = '', profilePath } = { ...person, ...details };
    const facts = [
      placeOfBirth && translate('catalog.placeOfBirth', { place: placeOfBirth }),
      birthday && translate('catalog.birthday', { date: dayName(birthday) }),
    ];
    return html`<div class="person-panel" data-key="person:${person.id}">
      <div class="person-panel-photo" data-key="photo">${poster(profileImageUrl(profilePath), name, true)}</div>
      <div class="person-panel-words" data-key="words">
        <h1 class="person-panel-name">${name}</h1>
        ${factsLine(facts)}
        ${biography.markup(details?.biography ?? '')}
      </div>
      <div class="person-panel-titles" data-key="titles">${this.library()}</div>
    </div>`;
  }

  private library(): SafeMarkup | SafeMarkup[] {
    const { titles, known } = this;
    const loading = known ? '' : translate('common.loading');
    if (titles.length === 0) {
      return html`<p class="detail-message">${loading || translate('catalog.noLibraryCredits')}</p>`;
    }
    return (['movies', 'series'] as const).flatMap((kind: CatalogKind) => {
      const ofKind = titles.filter((title) => title.kind === kind).slice(0, MAX_TITLES);
      const heading = html`${translate(`nav.${kind}`)} ${loading && html`<span role="status">${loading}</span>`}`;
      return ofKind.length > 0 ? [detailSection(kind, heading, detailTitleRow(ofKind))] : [];
    });
  }

  /** The title that the viewer came from leads, whatever its year. */
  private withCurrentFirst(titles: readonly PersonTitle[]): PersonTitle[] {
    const { currentGroup, kind } = this.host;
    const copies = new Set([this.versionId(), ...(currentGroup?.versions ?? []).map(({ id }) => id)]);
    const isCurrent = (title: PersonTitle) =>
      title.kind === kind.catalogKind &&
      (title.group.key === currentGroup?.key || title.group.versions.some(({ id }) => copies.has(id)));
    const current = currentGroup ? { kind: kind.catalogKind, group: currentGroup } : titles.find(isCurrent);
    return [...(current ? [current] : []), ...titles.filter((title) => !isCurrent(title))];
  }
}

/** "30 June 1987" in the viewer's language; dates of which only a part is known stay as they are. */
function dayName(date: string): string {
  if (!/^\d{4}-\d\d-\d\d$/.test(date)) return date;
  const format = new Intl.DateTimeFormat(currentLocale(), { dateStyle: 'long', timeZone: 'UTC' });
  return format.format(new Date(date));
}
