/**
 * The setup page that the television's own service shows to phones and computers: what it has to know of the
 * application's sources, and the changes that the viewer makes there.
 */

import { forgetFormerCatalogs } from '../catalog/catalog-index';
import { asRecord, isText } from '../json-values';
import { createLogger } from '../log/logger';
import { reminderStore } from '../reminders/reminder-store';
import { isSourceEnabled, type PlaylistSource } from '../sources/playlist-source';
import { StorageService } from '../storage/storage-service';
import { normalizeLiveOutput } from '../streams/xtream-urls';
import { askService, serviceBaseUrl } from './service-address';
import { applySetupAction, isSetupAction, type SetupAction, type SetupDraft } from './setup-actions';
import { uploadIdFromUrl } from './upload-client';

export interface ServiceInfo {
  setupUrl: string;
  /** Short enough to be typed. */
  manualUrl: string;
  pairingCode: string;
}

const log = createLogger('Setup');

class SetupClient {
  /** Null when the service can't be reached. */
  async getInfo(): Promise<ServiceInfo | null> {
    const base = serviceBaseUrl();
    if (!base) {
      log.debug('getInfo skipped: service port not yet known');
      return null;
    }
    try {
      return readInfo(await (await askService(`${base}/info`)).json());
    } catch (error) {
      log.debug('getInfo failed (service likely not running):', error);
      return null;
    }
  }

  /** Tells the page which sources there are. True when the service has taken it. */
  async publishState(): Promise<boolean> {
    const base = serviceBaseUrl();
    if (!base) return false;
    try {
      await askService(`${base}/setup-state`, {
        method: 'PUT',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify(setupState()),
      });
      return true;
    } catch (error) {
      log.warn('Setup state publish failed:', error);
      return false;
    }
  }

  /** True when the viewer's changes have changed the stored sources or guide. */
  async applyPendingActions(): Promise<boolean> {
    const base = serviceBaseUrl();
    if (!base) {
      log.debug('Action sync skipped: service port not yet known');
      return false;
    }
    try {
      const actions: unknown = await (await askService(`${base}/setup-actions`)).json();
      if (!Array.isArray(actions)) {
        log.warn('Action sync returned a non-array response');
        return false;
      }
      return actions.length > 0 && (await takeOver(actions));
    } catch (error) {
      log.warn('Action sync failed:', error);
      return false;
    }
  }

  /** The service needn't offer the action again. */
  async acknowledgeAction(id: number): Promise<void> {
    const base = serviceBaseUrl();
    if (!base) return;
    try {
      await askService(`${base}/setup-actions/${encodeURIComponent(id)}`, { method: 'DELETE' });
    } catch (error) {
      log.warn('Action acknowledgement failed:', error);
    }
  }
}

export const setupClient = new SetupClient();

function readInfo(answer: unknown): ServiceInfo {
  const { setupUrl, manualUrl, pairingCode } = asRecord(answer);
  if (isText(setupUrl) && isText(manualUrl) && isText(pairingCode)) {
    return { setupUrl, manualUrl, pairingCode };
  }
  throw new Error('Response lacks an address or the pairing code');
}

/** Without passwords: the page only shows what there is. */
function setupState() {
  const sources = StorageService.getPlaylists();
  const enabled = (source: PlaylistSource) => (isSourceEnabled(source) ? {} : { enabled: false });
  return {
    playlists: sources
      .filter(({ source }) => source !== 'upload' && source !== 'xtream')
      .map((source) => ({ id: source.id, name: source.name, url: source.url, ...enabled(source) })),
    xtreamAccounts: sources.flatMap((source) => {
      const { id, name, url: serverUrl, xtream } = source;
      if (source.source !== 'xtream' || !xtream) return [];
      return { id, name, serverUrl, username: xtream.username, ...enabled(source) };
    }),
    uploadedPlaylists: sources
      .filter(({ source }) => source === 'upload')
      .map((source) => ({ id: source.id, uploadId: uploadIdFromUrl(source.url), ...enabled(source) })),
    epgUrl: StorageService.getEpgUrl(),
  };
}

/** Applies, stores, and only then lets the service forget. What it doesn't forget comes again and changes nothing. */
async function takeOver(actions: readonly unknown[]): Promise<boolean> {
  // Nothing may wait from here until all is stored: the viewer could save the settings meanwhile.
  const stored = StorageService.getPlaylists();
  const draft: SetupDraft = { sources: structuredClone(stored), epgUrl: StorageService.getEpgUrl() };
  const done = actions.filter((action) => hasId(action) && apply(draft, action)) as SetupAction[];
  const sources = storeSources(draft.sources, stored);
  const guide = storeGuide(draft.epgUrl);

  const settled = [
    ...done.filter(({ type }) => sources.isStored && type !== 'epg' && type !== 'online-subtitles'),
    ...done.filter(({ type }) => guide.isStored && type === 'epg'),
    ...done.filter(({ type }) => type === 'online-subtitles'),
  ];
  if (settled.length > 0 && (await setupClient.publishState())) {
    for (const { id } of settled) await setupClient.acknowledgeAction(id);
  }
  return (sources.hasChanged && sources.isStored) || (guide.hasChanged && guide.isStored);
}

function hasId(action: unknown): action is { id: number } {
  return Number.isSafeInteger((action as { id?: unknown } | null)?.id);
}

/** False for what can't be applied; the others of the same answer are not lost by it. */
function apply(draft: SetupDraft, action: { id: number }): boolean {
  try {
    if (isSetupAction(action)) {
      applySetupAction(draft, action);
      return true;
    }
  } catch {
    // an address that is none
  }
  log.warn('Ignoring invalid action:', action.id);
  return false;
}

interface Stored {
  readonly hasChanged: boolean;
  /** Also true when there was nothing to store. */
  readonly isStored: boolean;
}

function storeSources(sources: readonly PlaylistSource[], before: readonly PlaylistSource[]): Stored {
  if (fingerprint(sources) === fingerprint(before)) return { hasChanged: false, isStored: true };
  reminderStore.backfillSourceIds();
  const isStored = StorageService.setPlaylists(sources);
  if (isStored) forgetFormerCatalogs(before, sources);
  else log.error('Playlist setup actions were not persisted');
  return { hasChanged: true, isStored };
}

function storeGuide(epgUrl: string): Stored {
  if (epgUrl === StorageService.getEpgUrl()) return { hasChanged: false, isStored: true };
  const isStored = StorageService.setEpgUrl(epgUrl);
  if (!isStored) log.error('EPG setup action was not persisted');
  return { hasChanged: true, isStored };
}

/** Tells lists apart that lead to other channels or look different. */
function fingerprint(sources: readonly PlaylistSource[]): string {
  return JSON.stringify(
    sources.map((entry) => {
      const { id, name, url, source = 'url', xtream } = entry;
      const output = xtream ? normalizeLiveOutput(xtream.liveOutput) : null;
      return [id, name, url, source, isSourceEnabled(entry), xtream?.username, xtream?.password, output];
    }),
  );
}
