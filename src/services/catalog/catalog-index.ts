/** The catalogue of an account's films and series. It isn't indexed yet. */

import type { PlaylistSource } from '../sources/playlist-source';

export type CatalogKind = 'movies' | 'series';

export async function warmCatalogIndex(_account: PlaylistSource, _kind: CatalogKind): Promise<void> {}

export function clearTitleCaches(): void {}

export function clearCatalogIndexCaches(): void {}

export function clearPopularLogos(): void {}
