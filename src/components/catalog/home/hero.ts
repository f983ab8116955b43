/** The title that stands in large at the top of the home: its picture, name and overview, and the button that plays it. */

import { translate } from '../../../i18n/translate';
import { episodeBadge } from '../../../services/catalog/episode-names';
import type { TitleGroup } from '../../../services/catalog/title-group';
import { backdropUrl } from '../../../services/catalog/title-pictures';
import { clamp } from '../../../services/clamp';
import type { ResumePoint } from '../../../services/storage/user-data-records';
import { popularLogoPath } from '../../../services/tmdb/popular-logos';
import { logoImageUrl } from '../../../services/tmdb/title-details';
import { clampTextToHeight, heightOfLines, textSize } from '../../toolkit/clamp-text';
import { PLAY_ICON } from '../../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../../toolkit/html';
import { morph } from '../../toolkit/morph';
import { HeroPicture } from './hero-picture';
import { HeroTexts } from './hero-texts';

/**
 * With a null title the picture is asked for with an empty address, which fades out the one that
 * stands.
 */
export interface HeroView {
  title: TitleGroup | null;
  /** Where it goes on. */
  resume: ResumePoint | undefined;
  /** Of its best copy. */
  resolution: string;
}

/**
 * The same words stand in the data-hero-action attributes of the markup, where markFocus looks for
 * them, so both must change together.
 */
export type HeroPart = 'play' | 'overview';

interface HeroHandlers {
  /**
   * Called when a new address is taken over, before its picture has been decoded.
   */
  onPicture(): void;
  /** Texts of this title have arrived. */
  onTexts(title: TitleGroup): void;
  /**
   * While this is false, fit measures nothing and doesn't try again by itself: the next draw
   * schedules it.
   */
  isShown(): boolean;
}

/**
 * Each draw starts the wait anew, so moving quickly through titles measures the one where the
 * focus stops.
 */
const FIT_MS = 150;
const FOLDED_LINES = 3;

/**
 * A draw puts the texts and the button in place at once and leaves the slower work for later:
 * HeroPicture decodes the picture, HeroTexts looks up what is missing, and a timer cuts the
 * overview to whole words. Arriving texts don't redraw anything here; they go out through onTexts,
 * and the owner has to call draw again.
 */
export class Hero {
  readonly element = document.createElement('section');
  readonly texts: HeroTexts;
  /** It stands beneath everything, and under the tab bar. */
  readonly picture: HeroPicture;
  private readonly body = document.createElement('div');
  private view: HeroView = { title: null, resume: undefined, resolution: '' };
  private focus: HeroPart | null = null;
  private isUnfolded = false;
  /** Overviews cut to the lines that show, by title key. */
  private readonly folded = new Map<string, string>();
  private foldedFor = textSize();
  private readonly brokenLogos = new Set<string>();
  /**
   * Undefined means that no measuring is due, which canFocusOverview relies on.
   */
  private fitting: ReturnType<typeof setTimeout> | undefined;

  constructor(
    signal: AbortSignal,
    private readonly handlers: HeroHandlers,
  ) {
    this.texts = new HeroTexts(signal, (title) => {
      // The cut belongs to the former text. If it stayed, the next draw would go on showing it,
      // and scheduleFit would take the title for measured.
      this.folded.delete(title.key);
      handlers.onTexts(title);
    });
    // Handed over without its object, so onPicture must not depend on "this".
    this.picture = new HeroPicture(handlers.onPicture);
    this.element.className = 'gh-hero';
    this.body.className = 'gh-hero-body';
    this.element.append(this.body);
    // Error events of images don't bubble, so they are caught on the way down.
    this.element.addEventListener('error', ({ target }) => this.noteBrokenLogo(target), true);
  }

  /** @param isSettled the focus rests on the title, so its picture comes at once */
  draw(view: HeroView, focus: HeroPart | null, isSettled: boolean): void {
    const { title } = view;
    // Compared before the view is replaced. The same title drawn again, as when its texts arrive,
    // stays unfolded.
    if (title?.key !== this.view.title?.key) this.isUnfolded = false;
    if (this.foldedFor !== textSize()) this.folded.clear();
    this.foldedFor = textSize();
    this.view = view;
    if (title) void this.texts.findOverview(title);
    morph(this.body, this.markup(view));
    // The markup carries no focus class, so it is set again after each morph.
    this.markFocus(focus);
    this.picture.show(title ? backdropUrl(title) : '', !title?.backdrop, isSettled);
    // The markup has no has-more class either; it depends on the new layout and is worked out
    // after the morph.
    this.noteScrolling();
    this.scheduleFit();
  }

  get title(): TitleGroup | null {
    return this.view.title;
  }

  get shownName(): string {
    return this.view.title ? this.texts.nameOf(this.view.title) : '';
  }

  fadeIn(): void {
    this.body.animate({ opacity: [0.25, 1] }, 180);
  }

  markFocus(focus: HeroPart | null): void {
    this.focus = focus;
    for (const part of this.body.querySelectorAll<HTMLElement>('[data-hero-action]')) {
      part.classList.toggle('focused', part.dataset.heroAction === focus);
    }
  }

  // The overview

  /** There is more of it than shows. */
  get canFocusOverview(): boolean {
    // A pending measurement is done now, since isCut is false for a title that has no cut yet.
    if (this.fitting !== undefined) this.fit();
    return this.isUnfolded || this.isCut;
  }

  /** Unfolds it, or folds it again. To be drawn afterwards. */
  toggleOverview(): void {
    const { title } = this.view;
    this.isUnfolded = !this.isUnfolded;
    // Asks even where tmdbLanguage gives nothing; fit asks without that flag.
    if (this.isUnfolded && title) void this.texts.localize(title, true);
  }

  /** False when it can't go further. */
  scrollOverview(direction: -1 | 1): boolean {
    const { overview } = this;
    if (!this.isUnfolded || !overview) return false;
    // With 300 px of text in a box of 200 the end is 100. At 24 px a line, the steps down lead to
    // 48, 96 and 100; the next one moves nothing and returns false.
    const end = overview.scrollHeight - overview.clientHeight;
    const top = clamp(overview.scrollTop + direction * heightOfLines(overview, 2), 0, end);
    if (Math.abs(top - overview.scrollTop) < 1) return false;
    overview.scrollTop = top;
    this.noteScrolling();
    return true;
  }

  private get overview(): HTMLElement | null {
    return this.body.querySelector<HTMLElement>('.gh-hero-plot');
  }

  private get isCut(): boolean {
    const { title } = this.view;
    const folded = title && this.folded.get(title.key);
    // A cut equal to the full text means that everything fitted. Without a title or a cut, the
    // type check makes this false.
    return typeof folded === 'string' && folded !== this.texts.overviewOf(title!);
  }

  private scheduleFit(): void {
    clearTimeout(this.fitting);
    this.fitting = undefined;
    const { title } = this.view;
    if (!title || this.isUnfolded) return;
    if (this.folded.has(title.key)) return;
    this.fitting = setTimeout(() => this.fit(), FIT_MS);
  }

  /** Cuts the overview after whole words. Until then the style cuts it, at the same line. */
  private fit(): void {
    clearTimeout(this.fitting);
    this.fitting = undefined;
    const { title } = this.view;
    const { overview } = this;
    if (!title || !overview || this.isUnfolded || !this.handlers.isShown()) return;
    // Asked here and not in draw, so titles that are passed quickly cause no request.
    void this.texts.localize(title);
    const text = this.texts.overviewOf(title);
    // Nothing is stored in this case, so a later draw measures again.
    if (!text || overview.clientHeight === 0) return;
    overview.classList.add('is-measured');
    this.folded.set(title.key, clampTextToHeight(overview, text, heightOfLines(overview, FOLDED_LINES)));
    overview.classList.remove('is-measured');
    // No redraw follows the measuring, so the class is set by hand; the markup gives the same one
    // next time.
    overview.parentElement?.classList.toggle('is-cut', this.isCut);
  }

  /** A fade at its foot while more lies below. */
  private noteScrolling(): void {
    const { overview } = this;
    if (!overview || !this.isUnfolded) return;
    // One pixel of tolerance for rounded sizes: with an end at 100, the fade goes from 99 on.
    const hasMore = overview.scrollTop < overview.scrollHeight - overview.clientHeight - 1;
    overview.parentElement?.classList.toggle('has-more', hasMore);
  }

  // Markup

  private markup({ title, resume, resolution }: HeroView): SafeMarkup {
    const episode = resume && episodeBadge(resume);
    const whole = title ? this.texts.overviewOf(title) : '';
    // A missing or empty cut falls back to the whole text.
    const plot = (!this.isUnfolded && title && this.folded.get(title.key)) || whole;
    const state = `${this.isUnfolded ? ' is-unfolded' : ''}${this.isCut ? ' is-cut' : ''}`;
    return html`<h1 class="gh-hero-title">${title && this.name(title)}</h1>
      <p class="gh-hero-episode">${episode && [episode.code, episode.title].filter(Boolean).join(': ')}</p>
      <div class="gh-hero-overview${state}" data-hero-action="overview"><p class="gh-hero-plot">${plot}</p></div>
      <button type="button" class="gh-hero-play" data-hero-action="play" data-key="gh-play" data-focusable tabindex="-1">
        ${raw(PLAY_ICON)}<span>${translate(resume ? 'common.resume' : 'catalog.play')}</span>
        <span class="gh-hero-resolution">${resolution}</span>
      </button>`;
  }

  private name(title: TitleGroup): SafeMarkup | string {
    const name = this.texts.nameOf(title);
    const logo = logoImageUrl(popularLogoPath(this.texts.kind, title.tmdbId));
    if (!logo || this.brokenLogos.has(logo)) return name;
    return html`<img class="gh-hero-logo" data-key="${logo}" src="${logo}" alt="${name}">`;
  }

  private noteBrokenLogo(target: EventTarget | null): void {
    if (!(target instanceof HTMLImageElement)) return;
    // The attribute as written, not the src property, which the browser resolves: name compares it
    // with the address it put there.
    this.brokenLogos.add(target.getAttribute('src') ?? '');
    morph(this.body, this.markup(this.view));
    this.markFocus(this.focus);
  }
}
