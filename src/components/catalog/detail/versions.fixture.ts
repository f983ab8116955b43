/** A films view that consists of what the copies of its titles need. For tests. */

import { vi } from 'vitest';
import type { CatalogIndexEntry } from '../../../services/catalog/catalog-entry';
import { groupTitlesSync, type TitleGroup } from '../../../services/catalog/title-group';
import { parentalLock } from '../../../services/parental/parental-lock';
import type { PlaylistSource } from '../../../services/sources/playlist-source';
import { StorageService } from '../../../services/storage/storage-service';
import type { VersionFactsRecord } from '../../../services/storage/user-data-records';
import { FILMS } from '../../movies/films';
import { morph } from '../../toolkit/morph';
import { SpatialNavigator } from '../../toolkit/spatial-navigator';
import type { CatalogHost, CatalogItem, TitleKind } from '../catalog-host';
import { itemId } from '../catalog-host';
import { SavedTitles } from './saved-titles';
import { VersionChoice } from './version-choice';

/**
 * Its id is part of the keys under which storeFacts saves, so both have to use the same account.
 */
export const account = {
  ...{ id: 'pl1', name: 'Account', url: 'http://provider.test', source: 'xtream' },
  xtream: { username: 'alice', password: 'new' },
} as PlaylistSource;

/** "1: EN - Dune". The same film in each, whatever its names say. */
export function copies(...names: string[]): TitleGroup {
  // Ids count from 1 in each call, so three names give 1, 2 and 3, and a second call gives the
  // same ids again. The shared tmdbId and dedupKey are what make one title of them.
  const entries = names.map(
    (name, index): CatalogIndexEntry => ({
      ...{ id: String(index + 1), name, categoryId: '1', tmdbId: '438', dedupKey: 'tmdb:438' },
      ...{ icon: '', ext: 'mkv', addedAt: 1 },
    }),
  );
  return groupTitlesSync(entries)[0]!;
}

export function facts(
  audioLanguages: string[],
  picture: Partial<VersionFactsRecord> = {},
): VersionFactsRecord {
  // The picture is spread last, so it can replace any default, even the languages given first.
  return {
    ...{ width: 1920, height: 1080, audioLanguages, subtitleLanguages: [], hdr: false, videoCodec: '' },
    ...{ durationSeconds: 5400, frameRate: 24, factsVersion: 6, probedAt: 1, ...picture },
  };
}

export function storeFacts(id: string, record: VersionFactsRecord): void {
  // For id 1 the key is pl1:vod:1. The kind is fixed, so these facts are meant for films.
  StorageService.setVersionFacts(`${account.id}:vod:${id}`, record);
}

/** The catalogue holds these titles; the page draws the copies and nothing else. */
export function standInView(groups: readonly TitleGroup[] = [], kind: TitleKind = FILMS) {
  const container = document.body.appendChild(document.createElement('div'));
  const opened: string[] = [];
  const page = {
    openDetail: vi.fn(async (item: CatalogItem) => {
      // The mode comes first, because a probe redraws only while it is detail. The id is pushed
      // before the drawing, which takes the last one opened as the active copy.
      host.mode = 'detail';
      opened.push(itemId(item));
      page.renderDetail();
    }),
    renderDetail: vi.fn(() => {
      const block = host.versions.versionsBlock(opened.at(-1) ?? '');
      // Without a block the container keeps what it showed before.
      if (block) morph(container, block);
    }),
  };
  const lists = { resumeExtras: vi.fn(async () => ({})) };
  const host = {
    ...{ container, kind, lists, account, page, mode: 'genres', currentGroup: null },
    nav: new SpatialNavigator(container),
    requestSignal: new AbortController().signal,
    handlers: { onPlayVod: vi.fn() },
    onBack: vi.fn(),
    home: {
      ...{ categories: [], genreCatalog: null, updateHomeVersions: vi.fn(), showGenreHome: vi.fn() },
      // Everything asked about counts as locked unless the parental lock's state is open.
      lockedAmong: (ids: string[]) => new Set(parentalLock.stateKey() === 'open' ? [] : ids),
      groupForVersion: (id: string) =>
        groups.find(({ versions }) => versions.some((copy) => copy.id === id)) ?? null,
    },
  } as unknown as { -readonly [Key in keyof CatalogHost]: CatalogHost[Key] };
  // The host and its parts need each other: the parts are built with the host and then put into
  // it. Drawing reads host.versions only when it is called, so nothing may be drawn before the
  // assignment below.
  const versions = new VersionChoice(host);
  const saved = new SavedTitles(host);
  Object.assign(host, { versions, saved });
  // The mocks and the list of opened ids are handed out too, so that a test can check what was
  // called and which copies were opened, in order.
  return { host, versions, saved, opened, page, lists };
}
