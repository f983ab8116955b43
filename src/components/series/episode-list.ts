/** The seasons of a series, and the episodes of the chosen one: a long list within the page. */

import { translate } from '../../i18n/translate';
import type { XtreamEpisode, XtreamSeriesInfo } from '../../services/xtream/xtream-records';
import type { CatalogHost } from '../catalog/catalog-host';
import { PLAY_ICON, SUBTITLES_ICON } from '../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../toolkit/html';
import type { KeyAction } from '../toolkit/key-action';
import { type FocusHolder, LongList } from '../toolkit/long-list';

export interface EpisodeFacts {
  name: string;
  canResume: boolean;
  /** "42 min", "1920x1080 (1080p)"; empty ones are left out. */
  facts: readonly string[];
  /** Null where subtitles are no use. */
  subtitles: 'offered' | 'reading' | null;
}

/** Until a row is measured. */
const EPISODE_ROW_ESTIMATE = 138;
const EPISODE_ROW_ESTIMATE_WITH_PLOT = 216;
const EPISODE_ROW_GAP = 16;
const EPISODE_OVERSCAN = 5;
const EPISODE_VIEWPORT_FALLBACK = 984;
/** Rows stop short of the screen's edge. */
const EDGE = 48;

const CELL = 'episode-cell:';

export class EpisodeList {
  private episodes: readonly XtreamEpisode[] = [];
  private readonly list: LongList;

  /** @param sameEpisode the one in the list for the id of another copy's episode */
  constructor(
    private readonly host: CatalogHost,
    private readonly factsOf: (episode: XtreamEpisode) => EpisodeFacts,
    private readonly sameEpisode: (id: string) => XtreamEpisode | undefined,
  ) {
    this.list = new LongList({
      root: () => host.container,
      ...{ key: 'episodes', position: 'data-episode-index', inPage: true, fade: EDGE, showsItemBefore: true },
      pitch: (position) =>
        this.episodes[position]?.plot ? EPISODE_ROW_ESTIMATE_WITH_PLOT : EPISODE_ROW_ESTIMATE,
      ...{ gap: EPISODE_ROW_GAP, overscan: EPISODE_OVERSCAN, assumedSize: EPISODE_VIEWPORT_FALLBACK },
      count: () => this.episodes.length,
      items: () => (position, place) => this.cell(this.episodes[position]!, place),
      positionOfKey: (key) => this.positionOf(key.slice(CELL.length)),
      focus: this.focusHolder(),
    });
  }

  /** True while one of the episodes has the focus. */
  get hasFocus(): boolean {
    return this.list.focused >= 0;
  }

  /** Another season: the list begins anew, where the page stands. */
  restart(): void {
    this.list.restart();
  }

  beforeDrawing(episodes: readonly XtreamEpisode[]): void {
    this.episodes = episodes;
    this.list.beforeDrawing();
  }

  afterDrawing(): void {
    this.list.afterDrawing();
  }

  onScroll(element: Element): void {
    this.list.onScroll(element);
  }

  markup(info: XtreamSeriesInfo, season: number): SafeMarkup {
    const buttons = info.seasons.map(
      (
        number,
      ) => html`<button type="button" class="control-button season-button ${number === season ? 'is-active' : ''}"
        data-focusable data-key="season:${number}" data-season="${number}" aria-pressed="${number === season}">${translate(
          'catalog.season',
          { number },
        )}</button>`,
    );
    return html`<div class="season-buttons" data-key="seasons">${buttons}</div>
      ${this.episodes.length > 0 ? this.list.markup() : html`<p class="detail-message" data-key="no-episodes">${translate('catalog.noSeasonEpisodes')}</p>`}`;
  }

  /** Up and down among the episodes; above them is the season's button. */
  move(action: KeyAction): boolean {
    const { container, nav } = this.host;
    if (action !== 'up' && action !== 'down') return false;
    const { focused } = this.list;
    if (focused < 0) return !nav.focused && this.focusInSight();
    if (this.list.move(action)) return true;
    const season = action === 'up' && container.querySelector<HTMLElement>('.season-button.is-active');
    if (season) nav.focus(season);
    return Boolean(season);
  }

  /** The viewer has scrolled away from what had the focus: keys go on with what shows. */
  private focusInSight(): boolean {
    const position = this.list.positionAt(EPISODE_VIEWPORT_FALLBACK / 3);
    return position > 0 && this.list.focus(position);
  }

  private positionOf(id: string): number {
    const own = this.episodes.findIndex((episode) => episode.id === id);
    const same = own < 0 ? this.sameEpisode(id) : undefined;
    return same ? this.episodes.indexOf(same) : own;
  }

  /** An item is a cell with two controls. Whoever moves along the subtitle buttons stays with them. */
  private focusHolder(): FocusHolder {
    const { nav } = this.host;
    return {
      get focused() {
        return nav.focused?.closest<HTMLElement>('[data-episode-index]') ?? null;
      },
      focus(cell) {
        const isOnSubtitles = nav.focused?.hasAttribute('data-episode-subs');
        const button = isOnSubtitles ? cell?.querySelector<HTMLElement>('[data-episode-subs]') : null;
        nav.focus(button ?? cell?.querySelector<HTMLElement>('[data-focusable]') ?? null, false);
      },
      arrive: () => nav.arrive(),
    };
  }

  private cell(episode: XtreamEpisode, place: SafeMarkup): SafeMarkup {
    const { id, episode: number, plot } = episode;
    const { name, canResume, facts, subtitles } = this.factsOf(episode);
    const line = facts.filter(Boolean).join('  ·  ');
    const label = translate('catalog.episodeSubtitles');
    return html`<div class="episode-cell" data-key="${CELL}${id}" ${place}>
      <div class="episode-row" data-focusable data-key="ep:${id}" data-episode-id="${id}">
        <span class="episode-badge">${raw(PLAY_ICON)}</span>
        <div class="episode-words">
          <h3 class="episode-name"><span class="episode-number">E${number}</span>${name ? html`<span class="episode-title">${name}</span>` : null}${
            canResume ? html`<span class="episode-resume">${translate('common.resume')}</span>` : null
          }</h3>
          ${line && html`<p class="episode-facts">${line}</p>`}
          ${plot && html`<p class="episode-plot">${plot}</p>`}
        </div>
      </div>
      ${
        subtitles &&
        html`<button type="button" class="control-button episode-subtitles ${subtitles === 'reading' ? 'is-reading' : ''}"
          data-focusable data-key="ep-subs:${id}" data-episode-subs="${id}" title="${label}" aria-label="${label}">${raw(SUBTITLES_ICON)}</button>`
      }
    </div>`;
  }
}
