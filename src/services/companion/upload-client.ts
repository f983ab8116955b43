/** Playlist files that the viewer sent to the television's own service from a phone or a computer. */

import { asText, isRecord, isText } from '../json-values';
import { createLogger } from '../log/logger';
import { newPlaylistId, type PlaylistSource } from '../sources/playlist-source';
import { StorageService } from '../storage/storage-service';
import { askService, serviceBaseUrl } from './service-address';

export interface UploadedPlaylist {
  id: string;
  name: string;
  url: string;
  /** Its channels. */
  count?: number;
}

const log = createLogger('Upload');

class UploadClient {
  /** Null when the service can't be reached. */
  async list(): Promise<UploadedPlaylist[] | null> {
    const base = serviceBaseUrl();
    if (!base) {
      log.debug('list skipped: service port not yet known');
      return null;
    }
    try {
      const listed: unknown = await (await askService(`${base}/uploads`)).json();
      if (!Array.isArray(listed)) throw new Error('Response is not a list');
      // One entry without an id fails the whole list, as the throw lands in the catch below. A
      // shortened list would make reconcile drop stored uploads that the service still has.
      return listed.map((entry) => readUpload(entry, base));
    } catch (error) {
      log.debug('list failed (service likely not running):', error);
      return null;
    }
  }

  /** True when the service has removed the file. */
  async remove(id: string): Promise<boolean> {
    const base = serviceBaseUrl();
    if (!base) {
      log.debug('remove skipped: service port not yet known');
      return false;
    }
    try {
      // Encoding keeps a slash or question mark in the id within one path segment. The stored
      // playlist isn't touched here; a later reconcile drops it.
      await askService(`${base}/uploads/${encodeURIComponent(id)}`, { method: 'DELETE' });
      return true;
    } catch (error) {
      log.warn('remove failed:', error);
      return false;
    }
  }

  /** Makes the stored uploads those of the service. Without an answer all stay. */
  async reconcile(): Promise<void> {
    const listed = await this.list();
    if (!listed) {
      log.info('LAN service unreachable — skipping upload reconcile');
      return;
    }
    const sources = StorageService.getPlaylists();
    const stored = sources.filter(({ source }) => source === 'upload');
    const uploads = listed.map((upload) => toSource(upload, stored));
    // The lengths catch what the second test can't: with three stored and two listed, both listed
    // ones find their equal, yet one has to go. An empty list is an answer too and clears the
    // stored uploads.
    if (uploads.length === stored.length && uploads.every((upload) => stored.some(isSame(upload)))) {
      log.debug('Uploads already in sync:', uploads.length);
      return;
    }
    // Playlists from elsewhere keep their order and come first; uploads follow in the order of the
    // service.
    const others = sources.filter(({ source }) => source !== 'upload');
    if (!StorageService.setPlaylists([...others, ...uploads])) return;
    log.info('Reconciled uploads:', uploads.length, 'upload playlist(s)');
  }
}

export const uploadClient = new UploadClient();

/** Empty for an address that isn't an upload's. */
export function uploadIdFromUrl(url: string): string {
  // The match must reach the end of the address, so one with a query gives an empty id. From
  // /uploads/a%20b.m3u it takes a%20b.m3u, which becomes "a b" below.
  const segment = /\/uploads\/([^/?#]+)$/.exec(url)?.[1] ?? '';
  try {
    return decodeURIComponent(segment.replace(/\.m3u$/i, ''));
  } catch {
    // decodeURIComponent throws on a broken escape such as a lone percent sign.
    return '';
  }
}

function readUpload(entry: unknown, base: string): UploadedPlaylist {
  if (!isRecord(entry) || !isText(entry.id)) throw new Error('Response has an upload without an id');
  const { id, name, url, count } = entry;
  return {
    id,
    name: asText(name),
    url: isText(url) ? url : `${base}/uploads/${encodeURIComponent(id)}.m3u`,
    ...(typeof count === 'number' ? { count } : {}),
  };
}

/** A file that was sent again keeps its id, and stays off. */
function toSource({ id, ...upload }: UploadedPlaylist, stored: readonly PlaylistSource[]): PlaylistSource {
  // The stored playlist has an id of its own, so the service's id is read from its address. The
  // match therefore survives a change of the service's base address.
  const before = stored.find(({ url }) => uploadIdFromUrl(url) === id);
  return {
    id: before?.id ?? newPlaylistId(),
    ...upload,
    source: 'upload',
    ...(before?.enabled === false ? { enabled: false } : {}),
  };
}

/**
 * The id isn't compared, because toSource has already taken it over from the stored playlist. A
 * different name, count or address is enough to make reconcile write.
 */
function isSame(upload: PlaylistSource): (stored: PlaylistSource) => boolean {
  return ({ url, name, count, enabled }) =>
    url === upload.url && name === upload.name && count === upload.count && enabled === upload.enabled;
}
