/** The larger card that opens over one on which the focus rests, and says more of its title. */

import { translate } from '../../../i18n/translate';
import type { CatalogKind } from '../../../services/catalog/catalog-index';
import { episodeBadge } from '../../../services/catalog/episode-names';
import { genreNames } from '../../../services/catalog/rows/genre-names';
import type { TitleGroup } from '../../../services/catalog/title-group';
import { titleYear } from '../../../services/catalog/title-pictures';
import { clamp } from '../../../services/clamp';
import type { ResumePoint } from '../../../services/storage/user-data-records';
import { html, type SafeMarkup } from '../../toolkit/html';
import { morph } from '../../toolkit/morph';
import { titleCardArt } from '../title-card';

export interface Peek {
  kind: CatalogKind;
  title: TitleGroup;
  resume: ResumePoint | undefined;
  isListed: boolean;
}

const OPENS_AFTER_MS = 700;
const MARGIN = 16;

export class PeekCard {
  private timer: ReturnType<typeof setTimeout> | undefined;
  private element: HTMLElement | null = null;
  /** The card that it lies over. Rows may show the same title. */
  private card: Element | null = null;

  /**
   * @param home what it opens in
   * @param current what the focus rests on now; null while nothing may open
   */
  constructor(
    private readonly home: HTMLElement,
    private readonly current: () => Peek | null,
  ) {
    // Rows that came in above may have moved the card.
    home.addEventListener('transitionend', () => {
      if (this.element && this.card) this.place(this.element, this.card);
    });
  }

  /** The focus has moved, or what it is on was drawn anew. */
  schedule(): void {
    const current = this.current();
    const key = current?.title.key;
    const card = this.focusedCard;
    if (this.element && current && card && card === this.card) {
      morph(this.element, peekMarkup(current));
      this.place(this.element, card);
      return;
    }
    this.close();
    if (key === undefined) return;
    this.timer = setTimeout(() => {
      const peek = this.current();
      if (peek?.title.key === key) this.open(peek);
    }, OPENS_AFTER_MS);
  }

  close(): void {
    clearTimeout(this.timer);
    this.element?.remove();
    this.element = null;
  }

  private get focusedCard(): Element | null {
    return this.home.querySelector('.gh-row .title-card.focused');
  }

  private open(peek: Peek): void {
    const card = this.focusedCard;
    if (!card) return;
    const element = document.createElement('div');
    element.className = 'gh-peek';
    morph(element, peekMarkup(peek));
    this.home.append(element);
    this.element = element;
    this.card = card;
    this.place(element, card);
    requestAnimationFrame(() => requestAnimationFrame(() => element.classList.add('is-open')));
  }

  /** Over the card's picture. What finds no room below takes it from the picture: the row's name stays in sight. */
  private place(element: HTMLElement, card: Element): void {
    element.style.maxHeight = '';
    const home = this.home.getBoundingClientRect();
    const art = card.querySelector('.title-card-art')!.getBoundingClientRect();
    const { offsetWidth: width } = element;
    const { offsetHeight: artHeight } = element.querySelector<HTMLElement>('.title-card-art')!;
    const left = art.left + art.width / 2 - home.left - width / 2;
    const top = art.top + art.height / 2 - home.top - artHeight / 2;
    element.style.left = `${clamp(left, MARGIN, home.width - width - MARGIN)}px`;
    element.style.top = `${top}px`;
    element.style.maxHeight = `${home.height - MARGIN - top}px`;
  }
}

function peekMarkup({ kind, title, resume, isListed }: Peek): SafeMarkup {
  const line = resume ? resumeLine(resume) : titleLine(kind, title);
  const marks = { hasVersionCount: true, isNear: true, isListed };
  const progress = resume && resume.duration > 0 ? resume : undefined;
  return html`<div class="title-card-art">${titleCardArt(title, { ...marks, resume: progress })}</div>
    <div class="gh-peek-name">${title.displayName}</div>
    ${line ? html`<div class="gh-peek-facts">${line}</div>` : null}`;
}

function resumeLine(resume: ResumePoint): string {
  const episode = episodeBadge(resume);
  const { position, duration } = resume;
  const minutes = Math.max(1, Math.round((duration - position) / 60));
  const left = duration > 0 ? translate('genre.minutesLeft', { minutes }) : '';
  return [episode?.code, episode?.title, left].filter(Boolean).join(' · ');
}

function titleLine(kind: CatalogKind, title: TitleGroup): string {
  const genres = genreNames(kind, title.genres);
  return [titleYear(title) || '', ...genres.slice(0, 2)].filter(Boolean).join(' · ');
}
