/**
 * Keeps the title in large in step with the focus: it is the one that has it, else the one that had it last. While the
 * focus moves along a row, it waits until that rests.
 */

import { type GenreCatalog, ROWS } from '../../../services/catalog/rows/catalog-row';
import type { TitleGroup } from '../../../services/catalog/title-group';
import { backdropUrl } from '../../../services/catalog/title-pictures';
import type { ResumePoint } from '../../../services/storage/user-data-records';
import { loadPopularLogos } from '../../../services/tmdb/popular-logos';
import type { CardRow } from './card-row';
import { Hero, type HeroPart } from './hero';
import { shownTitles } from './home-places';

export interface HeroFollowerHandlers {
  /** The large title is in sight. */
  isShown(): boolean;
  /** It has the focus itself. */
  hasFocus(): boolean;
  resolutionFor(title: TitleGroup): string;
  onPicture(): void;
  /** The button beneath it. */
  onPlay(title: TitleGroup, resume: ResumePoint | undefined): void;
}

const SETTLE_MS = 200;

export class HeroFollower {
  readonly hero: Hero;
  private catalog: GenreCatalog | null = null;
  private rows: readonly CardRow[] = [];
  private last: { title: TitleGroup; rowId: number } | null = null;
  /** What of it has the focus, or gets it. */
  private part: HeroPart = 'play';
  private settling: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly signal: AbortSignal,
    private readonly handlers: HeroFollowerHandlers,
  ) {
    this.hero = new Hero(signal, {
      onPicture: handlers.onPicture,
      isShown: handlers.isShown,
      onTexts: (title) => {
        if (title.key === this.title?.key) this.redraw();
      },
    });
    signal.addEventListener('abort', () => this.stopSettling());
  }

  /** To be drawn afterwards. The same title stays, if it is there. */
  setCatalog(catalog: GenreCatalog, rows: readonly CardRow[]): void {
    const { last, signal } = this;
    this.catalog = catalog;
    this.rows = rows;
    this.hero.texts.kind = catalog.kind;
    const titles = last ? catalog.rows.flatMap((row) => row.titles) : [];
    const title = titles.find(({ key }) => key === last?.title.key);
    this.last = last && title ? { ...last, title } : null;
    const popular = catalog.rows.find(({ id }) => id === ROWS.popularNow);
    if (popular) void loadPopularLogos(catalog.kind, shownTitles(popular), signal, () => this.redraw());
  }

  /** The focus is in this row. On its last card, which is no title, the one before stays. */
  follow(row: CardRow | undefined): void {
    if (row?.title) this.last = { title: row.title, rowId: row.row.id };
  }

  /** The first title again. */
  reset(): void {
    this.last = null;
    this.part = 'play';
  }

  private get title(): TitleGroup | null {
    const { last, catalog } = this;
    const first = catalog?.rows[0]?.titles[0] ?? catalog?.groups.find(({ unreleased }) => !unreleased);
    return last?.title ?? first ?? null;
  }

  /** Where it goes on, as the row says that it was chosen from. */
  private get resume(): ResumePoint | undefined {
    const { last, rows, title } = this;
    const row = last ? rows.find((one) => one.row.id === last.rowId) : rows[0];
    return title ? row?.resumeOf(title) : undefined;
  }

  // Drawing

  /** @param isSettled the focus rests on the title */
  draw(isSettled: boolean): void {
    this.stopSettling();
    const { hero, handlers, title, resume } = this;
    const hasFocus = handlers.hasFocus();
    if (!hasFocus || title?.key !== hero.title?.key) this.part = 'play';
    const resolution = title ? handlers.resolutionFor(title) : '';
    hero.draw({ title, resume, resolution }, hasFocus ? this.part : null, isSettled);
  }

  /** Once the focus rests in its row. */
  drawSoon(row: CardRow): void {
    this.stopSettling();
    this.settling = setTimeout(() => {
      this.settling = undefined;
      if (!this.handlers.isShown()) return;
      const { hero } = this;
      const before = hero.shownName;
      this.draw(true);
      if (hero.shownName !== before) hero.fadeIn();
      for (const title of row.neighbours) hero.picture.prepare(backdropUrl(title));
    }, SETTLE_MS);
  }

  /** It is out of sight. */
  hide(): void {
    this.stopSettling();
    this.hero.markFocus(null);
  }

  /** More is known of its title. While the focus moves, that can wait. */
  private redraw(): void {
    if (this.settling === undefined && this.handlers.isShown()) this.draw(true);
  }

  private stopSettling(): void {
    clearTimeout(this.settling);
    this.settling = undefined;
  }

  // While it has the focus

  focus(part: HeroPart): void {
    this.part = part;
  }

  /** Between its parts, or within the overview; false when the focus leaves it. To be drawn afterwards. */
  move(step: -1 | 1): boolean {
    const { hero, part } = this;
    if (part === 'overview' && hero.scrollOverview(step)) return true;
    const next = step > 0 ? 'play' : 'overview';
    if (next === part || (next === 'overview' && !hero.canFocusOverview)) return false;
    this.part = next;
    return true;
  }

  activate(): void {
    const { title, resume } = this;
    if (this.part === 'overview') {
      this.hero.toggleOverview();
      this.draw(false);
    } else if (title) {
      this.handlers.onPlay(title, resume);
    }
  }
}
