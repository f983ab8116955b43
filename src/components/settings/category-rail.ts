/** The categories of the settings page: their rail, and which of them the scrolling column shows. */

import type { MessageKey } from '../../i18n/messages/en';
import { translate } from '../../i18n/translate';
import { clamp } from '../../services/clamp';
import { query, queryAll } from '../toolkit/elements';
import {
  CALENDAR_ICON,
  DATABASE_ICON,
  GLOBE_ICON,
  INFO_ICON,
  LEFT_RIGHT_ICON,
  LOCK_ICON,
  PLAY_OUTLINE_ICON,
  SERVER_ICON,
  SUBTITLES_ICON,
  SUN_ICON,
  UP_DOWN_ICON,
} from '../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../toolkit/html';

interface Category {
  id: string;
  label: MessageKey;
  icon: string;
}

export const SETTINGS_CATEGORIES = [
  { id: 'general', label: 'settings.general', icon: GLOBE_ICON },
  { id: 'sources', label: 'settings.sources', icon: SERVER_ICON },
  { id: 'guide', label: 'settings.guide', icon: CALENDAR_ICON },
  { id: 'appearance', label: 'settings.appearance', icon: SUN_ICON },
  { id: 'playback', label: 'settings.playback', icon: PLAY_OUTLINE_ICON },
  { id: 'subtitles', label: 'player.subtitles', icon: SUBTITLES_ICON },
  { id: 'parental', label: 'settings.parental', icon: LOCK_ICON },
  { id: 'data', label: 'settings.dataManagement', icon: DATABASE_ICON },
  { id: 'about', label: 'settings.about', icon: INFO_ICON },
] as const satisfies readonly Category[];

export type CategoryId = (typeof SETTINGS_CATEGORIES)[number]['id'];

/** A category counts as reached when its top is this near to the column's. */
const REACHED_PX = 48;
/** Frames without movement after which a scroll that was asked for has ended. */
const STILL_FRAMES = 4;

export class CategoryRail {
  /** Runs while the page scrolls itself: then the position doesn't choose the category. */
  private watch = 0;
  private sync = 0;

  constructor(private readonly page: HTMLElement) {
    page.addEventListener('scroll', () => this.onScroll(), { capture: true });
  }

  /** The scrolling column. */
  get column(): HTMLElement | null {
    return query('.settings-column', this.page);
  }

  get activeItem(): HTMLElement | null {
    return query('.settings-rail-item.active', this.page) ?? query('.settings-rail-item', this.page);
  }

  block(id: string): HTMLElement | null {
    return query(`[data-settings-category="${id}"]`, this.page);
  }

  setActive(id: string): void {
    for (const item of queryAll('.settings-rail-item', this.page)) {
      item.classList.toggle('active', item.dataset.settingsTarget === id);
    }
  }

  /** Brings a category to the top of the column. */
  scrollTo(id: string, behavior: ScrollBehavior = 'smooth'): void {
    const { column } = this;
    const block = this.block(id);
    if (!column || !block) return;
    const top = column.scrollTop + block.getBoundingClientRect().top - column.getBoundingClientRect().top;
    const target = clamp(top, 0, column.scrollHeight - column.clientHeight);
    column.scrollTo({ top: target, behavior });
    this.stayWith(id, () => Math.abs(column.scrollTop - target) <= 1);
  }

  /** Keeps a category marked until the column has come to rest; elsewhere than wanted, the position chooses. */
  stayWith(id: string, isWanted: () => boolean = () => true): void {
    const { column } = this;
    if (!column) return;
    this.setActive(id);
    cancelAnimationFrame(this.watch);
    let last = column.scrollTop;
    let still = 0;
    const look = () => {
      still = Math.abs(column.scrollTop - last) > 0.5 ? 0 : still + 1;
      last = column.scrollTop;
      this.watch = still < STILL_FRAMES ? requestAnimationFrame(look) : 0;
      if (this.watch === 0 && !isWanted()) this.syncFromScroll();
    };
    this.watch = requestAnimationFrame(look);
  }

  private onScroll(): void {
    if (this.watch || this.sync) return;
    this.sync = requestAnimationFrame(() => {
      this.sync = 0;
      if (!this.watch) this.syncFromScroll();
    });
  }

  /** At its very end the column shows the last category, however short that is. */
  private syncFromScroll(): void {
    const { column } = this;
    if (!column) return;
    const isAtEnd = column.scrollTop + column.clientHeight >= column.scrollHeight - 2;
    const threshold = column.getBoundingClientRect().top + REACHED_PX;
    const reached = queryAll('[data-settings-category]', column).filter(
      (block) => isAtEnd || block.getBoundingClientRect().top <= threshold,
    );
    this.setActive(reached.at(-1)?.dataset.settingsCategory ?? SETTINGS_CATEGORIES[0].id);
  }
}

export function categoryRailMarkup(): SafeMarkup {
  const help = (icon: string, text: MessageKey) =>
    html`<p class="settings-help">${raw(icon)}${translate(text)}</p>`;
  return html`<nav class="settings-rail" data-nav-container>
    <h1 class="page-title settings-title">${translate('common.settings')}</h1>
    ${SETTINGS_CATEGORIES.map((category, index) => categoryNavItemMarkup(category, index === 0))}
    <div class="settings-helps">
      ${help(UP_DOWN_ICON, 'settings.navChooseCategory')}${help(LEFT_RIGHT_ICON, 'settings.navEnterReturn')}
    </div>
  </nav>`;
}

function categoryNavItemMarkup({ id, label, icon }: Category, isActive: boolean): SafeMarkup {
  return html`<button type="button" class="settings-rail-item ${isActive ? 'active' : ''}"
    data-settings-target="${id}" data-focusable>${raw(icon)}<span>${translate(label)}</span></button>`;
}
