/** The home as it was last shown, so that it stands there at once when the viewer comes back. */

import { CONFIG } from '../../../config/config';
import { readCatalogCache, writeCatalogCache } from '../../cache/category-caches';
import { isRecord } from '../../json-values';
import { createLogger } from '../../log/logger';
import type { ResolutionFilter } from '../../storage/settings/catalog-settings';
import { type ResumePoint, titleIdOf } from '../../storage/user-data-records';
import { tmdbLanguage } from '../../tmdb/local-titles';
import type { CatalogKind } from '../catalog-entry';
import { type TitleGroup, titlesByVersionId } from '../title-group';
import { visibilityKey } from '../visible-index';
import type { CatalogRow, GenreCatalog } from './catalog-row';

export interface ShownHome {
  /** Its rows are narrowed to what the filter keeps, as the personal ones. */
  catalog: GenreCatalog;
  personalRows: readonly CatalogRow[];
  /** Their titles are kept too, whether they stand in a row or not. */
  resumePoints: readonly ResumePoint[];
  /** More is still being found out about its titles. */
  building: boolean;
  filter: ResolutionFilter;
  /** The `visibilityKey` from before the catalogue's entries were read. */
  visibility: string;
}

/** Only the titles that show, and none of them twice. */
interface HomeSnapshotRecord {
  version: 1;
  rows: SnapshotRow[];
  personalRows: SnapshotRow[];
  groups: TitleGroup[];
  building: boolean;
  filter: ResolutionFilter;
}

interface SnapshotRow extends Omit<CatalogRow, 'titles' | 'resumeEntries'> {
  /** Of its first titles: those that show, and one more that says that there are others. */
  keys: string[];
  titleCount: number;
}

const VERSION = 1;

const log = createLogger('HomeSnapshot');

/** Never fails. */
export async function saveHomeSnapshot(accountId: string, home: ShownHome): Promise<void> {
  const { kind } = home.catalog;
  const key = homeSnapshotKey(accountId, kind, home.visibility);
  if (!(await writeCatalogCache(key, packHomeSnapshot(home), null))) {
    log.warn('Home snapshot write failed', 'event=catalog.home.snapshot.write.failed', `kind=${kind}`);
  }
}

/** Null when there is none for what the viewer may see now. Never fails. */
export async function loadHomeSnapshot(accountId: string, kind: CatalogKind): Promise<GenreCatalog | null> {
  const key = homeSnapshotKey(accountId, kind, visibilityKey(accountId, kind));
  return unpackHomeSnapshot((await readCatalogCache(key))?.data, kind);
}

export function packHomeSnapshot(home: ShownHome): HomeSnapshotRecord {
  const { catalog, personalRows, resumePoints, building, filter } = home;
  const titles = new Map<string, TitleGroup>();
  const packRow = (row: CatalogRow): SnapshotRow => {
    const { id, name, titleLimit, titleCount = row.titles.length } = row;
    const first = row.titles.slice(0, (titleLimit ?? CONFIG.TMDB.ROW_TITLE_CAP) + 1);
    for (const title of first) titles.set(title.key, titles.get(title.key) ?? title);
    return {
      ...{ id, name, titleCount, keys: first.map(({ key }) => key) },
      ...(row.prefixes && { prefixes: row.prefixes.slice(0, first.length) }),
      ...(titleLimit !== undefined && { titleLimit }),
    };
  };
  const rows = catalog.rows.map(packRow);
  const personal = personalRows.map(packRow);
  const byVersion = titlesByVersionId(catalog.groups);
  for (const point of resumePoints) {
    const title = byVersion.get(titleIdOf(point));
    if (title) titles.set(title.key, titles.get(title.key) ?? title);
  }
  return { version: VERSION, rows, personalRows: personal, groups: [...titles.values()], building, filter };
}

/** Null for anything that is no stored home, or one without rows. */
export function unpackHomeSnapshot(stored: unknown, kind: CatalogKind): GenreCatalog | null {
  if (!isRecord(stored) || stored.version !== VERSION) return null;
  const { rows, personalRows, groups, building, filter } = stored as unknown as HomeSnapshotRecord;
  if (rows.length === 0) return null;
  const titles = new Map(groups.map((title) => [title.key, title]));
  const unpackRow = ({ keys, ...row }: SnapshotRow): CatalogRow => ({
    ...row,
    titles: keys.flatMap((key) => titles.get(key) ?? []),
  });
  return {
    ...{ kind, groups, resolvedCount: groups.length, tmdbIds: [], rows: rows.map(unpackRow) },
    snapshot: { personalRows: personalRows.map(unpackRow), building, filter },
  };
}

function homeSnapshotKey(accountId: string, kind: CatalogKind, visibility: string): string {
  return `${accountId}|genre_home_v${VERSION}|${kind}|l:${tmdbLanguage()}|${visibility}`;
}
