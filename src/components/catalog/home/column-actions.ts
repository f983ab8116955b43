/** What the column of the home offers: it depends on what its owner can do, and on what is in the catalogue. */

import { colon } from '../../../i18n/punctuation';
import { translate } from '../../../i18n/translate';
import type { GenreCatalog } from '../../../services/catalog/rows/catalog-row';
import type { TitleGroup } from '../../../services/catalog/title-group';
import { type PickerKind, pickerOptions } from './home-picker';
import type { ColumnAction, ColumnActions } from './side-column';

/** What the home's owner can do. Without what a button needs it isn't there. */
export interface ColumnHandlers {
  watchlistTitles?(): readonly TitleGroup[];
  /** True when the title is on the list now, undefined when nothing changed. */
  onToggleWatchlist?(title: TitleGroup): boolean | undefined;
  fourKActive?(): boolean;
  /** "Only show 4K movies" */
  fourKLabel?(): string;
  onToggleFourK?(): void;
  /** "Languages: …", or empty while all show. */
  languagesActive?(): string;
  onOpenLanguages?(): void;
  onBrowseCategories(): void;
}

/** What the home does itself. */
interface HomeOperations {
  openWatchlist(titles: readonly TitleGroup[]): void;
  /** OK adds titles to the watchlist, or no longer. */
  toggleWatchlistMode(): void;
  toTop(): void;
  openPicker(kind: PickerKind): void;
}

export function columnActions(
  handlers: ColumnHandlers,
  catalog: GenreCatalog | null,
  isWatchlistMode: boolean,
  home: HomeOperations,
): ColumnActions {
  const { watchlistTitles, onToggleWatchlist, onToggleFourK, onOpenLanguages } = handlers;
  const hasWatchlist = watchlistTitles && onToggleWatchlist;
  const isFourK = handlers.fourKActive?.() ?? false;
  const languages = handlers.languagesActive?.() ?? '';
  const picker = (kind: PickerKind, label: string): ColumnAction | undefined =>
    catalog && pickerOptions(kind, catalog).length > 0
      ? { label, run: () => home.openPicker(kind) }
      : undefined;
  return {
    watchlist: hasWatchlist && {
      label: translate('common.watchlist'),
      run: () => home.openWatchlist(watchlistTitles()),
    },
    'watchlist-mode': hasWatchlist && {
      label: translate('genre.actionWatchlistMode'),
      isOn: isWatchlistMode,
      run: home.toggleWatchlistMode,
    },
    fourk: onToggleFourK && {
      label: (handlers.fourKLabel?.() ?? '') + colon() + translate(isFourK ? 'common.on' : 'common.off'),
      isOn: isFourK,
      run: onToggleFourK,
    },
    top: { label: translate('genre.actionTop'), run: home.toTop },
    languages: onOpenLanguages && {
      label: languages || translate('genre.languagesAll'),
      isOn: languages !== '',
      run: onOpenLanguages,
    },
    genre: picker('genre', translate('genre.byGenre')),
    collections: picker('collections', translate('genre.collections')),
    browse: { label: translate('genre.browseByCategory'), run: handlers.onBrowseCategories },
  };
}
