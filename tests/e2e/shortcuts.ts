/** Ways to where a test begins, for tests that are about something else. */

import type { VodPlayback } from '../../src/services/catalog/vod-playback.ts';
import type { Film } from '../provider/library.ts';
import type { Provider } from '../provider/provider.ts';
import { type App, accountSource } from './app.ts';
import { findPart } from './part.ts';

/** From the Welcome screen to the channels of a link, past the questions. */
export async function addFirstPlaylist(app: App, link: string): Promise<void> {
  await app.see('Welcome to Orvu IPTV');
  await app.press('ok');
  await app.see('Your IPTV service');
  await app.press('up', 'right', 'ok', 'down', 'ok');
  await app.type(link);
  await app.press('Enter', 'ok');
  await app.see('Step 1 of');
  await app.press('back');
  await app.see('All set.');
}

/** Plays what the catalogue would hand over: a film of six minutes, or what the test says of another title. */
export async function playTitle(app: App, { url }: Provider, more: Partial<VodPlayback> = {}): Promise<void> {
  const film: VodPlayback = {
    ...{ url: `${url}/movie/alice/s3cret/2001.mp4`, title: 'The Long Tide', poster: '' },
    ...{ accountId: 'pltest', itemId: '2001', kind: 'vod', subtitles: [], versionTag: '' },
  };
  await app.see('[data-live-group-key]');
  const catalogue = await findPart(app, 'onPlayVod');
  await catalogue('onPlayVod', { ...film, ...more });
}

/** The page of a film of which the film database knows nothing. The application has the provider's account. */
export async function openFilmPage(app: App, { account }: Provider, film: Film): Promise<void> {
  const { id, title, container: ext } = film;
  const key = `id:${id}`;
  const copy = { id, name: title, categoryId: '', ext, tmdbId: '', dedupKey: key, icon: '', addedAt: 0 };
  const facts = {
    tmdbId: '',
    canonicalName: '',
    backdrop: '',
    poster: '',
    overview: '',
    originalLanguage: 'en',
  };
  const group = { ...facts, key, displayName: title, genres: [], keywords: [], versions: [copy] };
  const sections = await findPart(app, 'openCatalogTitle');
  await sections('openCatalogTitle', accountSource(account), 'movies', group);
}
