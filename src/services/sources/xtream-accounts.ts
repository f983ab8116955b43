/** The enabled provider accounts: they alone have films and series. */

import { StorageService } from '../storage/storage-service';
import { isSourceEnabled, type PlaylistSource } from './playlist-source';

export function hasXtreamSource(): boolean {
  return StorageService.getPlaylists().some(
    (source) => isSourceEnabled(source) && source.source === 'xtream',
  );
}

export function xtreamAccounts(): PlaylistSource[] {
  return StorageService.getPlaylists().filter(
    (source) => isSourceEnabled(source) && source.source === 'xtream' && source.xtream,
  );
}

/** The account the viewer switched to, else the first. */
export function activeXtreamAccount(): PlaylistSource | null {
  const accounts = xtreamAccounts();
  const selected = StorageService.getSelectedXtreamAccountId();
  return accounts.find(({ id }) => id === selected) ?? accounts[0] ?? null;
}
