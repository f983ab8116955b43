/** Plays DASH streams, protected or not. */

import type Shaka from 'shaka-player';
import { CONFIG } from '../../../config/config';
import { createLogger, elapsedSince } from '../../../services/log/logger';
import { codecCode } from '../../../services/tracks/stream-labels';
import type { EngineDrmConfig } from './drm-config';
import type { EngineLoad, PlaybackEngine } from './playback-engine';
import { readStreamAccount, type StreamAccount } from './request-headers';

export type DrmLabel = 'Widevine' | 'ClearKey' | 'PlayReady' | '';

/**
 * Indexed by the type of a DRM configuration, so its keys must stay equal to those type names.
 */
const KEY_SYSTEMS = { clearkey: 'org.w3.clearkey', widevine: 'com.widevine.alpha' } as const;

const log = createLogger('Player');
const libraryLog = createLogger('DashEngine');

/** The engine's tracks and facts in the player's terms. */
export function dashEngine(player: Shaka.Player): PlaybackEngine {
  // Nothing is cached here: each call asks the player again. An index is only a place in the list
  // of that moment, so it may mean another track, or none, once the tracks have changed.
  return {
    audioOptions: () =>
      player.getAudioTracks().map((track, index) => ({
        index,
        name: track.label ?? '',
        lang: track.language ?? '',
        isDefault: track.primary,
        active: track.active,
      })),
    setAudioTrack(index) {
      const track = player.getAudioTracks()[index];
      if (!track) return false;
      // A track that is already active counts as success and isn't selected a second time.
      if (!track.active) player.selectAudioTrack(track);
      return true;
    },
    subtitleOptions: () =>
      player.getTextTracks().map((track, index) => ({
        index,
        name: track.label ?? '',
        lang: track.language ?? '',
        isDefault: track.primary,
        isForced: track.forced,
        active: track.active,
      })),
    setSubtitleTrack(index) {
      const tracks = player.getTextTracks();
      // A negative index turns subtitles off. That succeeds even when none are showing, while an
      // index past the end of the list gives false.
      if (index < 0) {
        if (tracks.some((track) => track.active)) player.selectTextTrack(null);
        return true;
      }
      const track = tracks[index];
      if (!track) return false;
      if (!track.active) player.selectTextTrack(track);
      return true;
    },
    streamInfo() {
      // No variant is active before the stream has loaded, hence the null. Facts the manifest
      // leaves out become an empty text or 0, so callers need no null checks for single fields.
      const variant = player.getVariantTracks().find((track) => track.active);
      if (!variant) return null;
      return {
        videoCodec: variant.videoCodec ?? '',
        audioCodec: variant.audioCodec ?? '',
        videoRange: variant.hdr ?? '',
        frameRate: variant.frameRate ?? 0,
        audioChannels: variant.channelsCount ? String(variant.channelsCount) : '',
        audioAtmos: variant.spatialAudio && codecCode(variant.audioCodec ?? '') === 'ec-3',
      };
    },
    destroy: () => player.destroy(),
  };
}

/**
 * Sets the engine up for one stream and plays it. Throws when the engine refuses the settings; the promise
 * rejects when it can't attach or load. Errors while playing go to `load.fail`, the first one only.
 */
export function loadWithDash(
  shaka: DashLibrary,
  player: Shaka.Player,
  load: EngineLoad,
  drm: EngineDrmConfig | null,
  onDrm: (label: DrmLabel) => void,
): Promise<void> {
  // From here on the engine gets account.url, not load.url; the request filter adds what
  // headersFor gives for each address.
  const account = readStreamAccount(load.url);
  // The filter has to be in place before the load, because the request for the manifest already
  // needs the account's headers.
  addRequestHeaders(shaka, player, drm?.headers ?? {}, account);
  if (drm && drm.unsupportedOptions.length > 0) {
    const options = `options=${drm.unsupportedOptions.join(',')}`;
    log.warn('Ignoring DRM options', 'event=playback.dash.drm.options.unsupported', load.label, options);
  }
  // configure returns false when it meets a setting it doesn't accept. Going on would play with
  // only part of the settings, perhaps without the keys.
  if (!player.configure(engineSettings(drm))) {
    log.warn('The DASH engine refused its settings', 'event=playback.dash.drm.failed', load.label);
    throw new Error('DASH engine settings refused');
  }
  // Listening starts before attach and load, so errors and track changes during the load are
  // noticed too.
  subscribe(shaka, player, load);
  return play(player, load, account.url, drm, onDrm);
}

/** Category and number of an engine error, for log lines. */
export function errorCodes(error: unknown): string {
  // An object without the fields gives "category=unknown code=unknown", { code: 3 } gives
  // "category=unknown code=3", and a text or undefined gives just "code=unknown".
  if (typeof error !== 'object' || error === null) return 'code=unknown';
  const { category = 'unknown', code = 'unknown' } = error as { category?: unknown; code?: unknown };
  return `category=${category} code=${code}`;
}

async function play(
  player: Shaka.Player,
  load: EngineLoad,
  url: string,
  drm: EngineDrmConfig | null,
  onDrm: (label: DrmLabel) => void,
): Promise<void> {
  const startedAt = performance.now();
  await player.attach(load.element);
  // Another load may have taken over during the wait. The promise then fulfils without load.start
  // having been called, so its success alone doesn't mean that this stream plays.
  if (!load.isCurrent()) return;
  log.info(
    'Loading the DASH stream',
    'event=playback.dash.load.started',
    load.label,
    elapsedSince(startedAt),
  );
  await player.load(url);
  if (!load.isCurrent()) return;

  // The engine gives an empty text for a stream without protection; the log says "none" instead.
  const keySystem = player.keySystem() || 'none';
  const label = drmLabelOf(drm, keySystem);
  onDrm(label);
  log.info(
    'DASH stream loaded',
    'event=playback.dash.load.completed',
    load.label,
    elapsedSince(startedAt),
    `keySystem=${keySystem}`,
    `mediaKeys=${load.element.mediaKeys !== null}`,
    load.mediaState(),
  );
  if (label) log.info('DRM ready', 'event=playback.dash.drm.ready', load.label, `drm=${label}`);
  // The tracks are known only once the manifest has loaded, so both lists are refreshed here,
  // before playback starts.
  load.audioTracksUpdated();
  load.subtitleTracksUpdated();
  load.start('dash');
}

function engineSettings(drm: EngineDrmConfig | null): object {
  const streaming = {
    bufferingGoal: CONFIG.PLAYER.BUFFER_LENGTH,
    // With its pause of a second between looks, live channels run dry right after their first picture.
    updateIntervalSeconds: 0.2,
    // The player takes over at the first error; a second life would wipe its message off the screen.
    allowMediaSourceRecoveries: false,
  };
  // Without a configuration the engine's own DRM settings stay as they are, and the manifest alone
  // says whether the stream is protected.
  if (!drm) return { streaming };
  const keySystem = KEY_SYSTEMS[drm.type];
  const hasKeys = drm.type === 'clearkey' && Object.keys(drm.clearKeys).length > 0;
  return {
    streaming,
    drm: {
      preferredKeySystems: [keySystem],
      servers: drm.licenseUrl ? { [keySystem]: drm.licenseUrl } : {},
      ...(hasKeys ? { clearKeys: drm.clearKeys } : {}),
    },
  };
}

/** The playlist's headers go with licence requests only, the account with all others. */
function addRequestHeaders(
  shaka: DashLibrary,
  player: Shaka.Player,
  licenseHeaders: Record<string, string>,
  { headersFor }: StreamAccount,
): void {
  const network = player.getNetworkingEngine();
  if (!network) throw new Error('License request filters are unavailable');
  network.registerRequestFilter((type, request) => {
    // The import of Shaka at the top holds types only, so enums needed at run time must come from
    // the loaded library passed in.
    const isLicense = type === shaka.net.NetworkingEngine.RequestType.LICENSE;
    // Headers of the same name already on the request are overwritten. Of several alternative
    // addresses, the first decides which account headers are sent.
    Object.assign(request.headers, isLicense ? licenseHeaders : headersFor(request.uris[0] ?? ''));
  });
}

/**
 * A configured type decides before the key system in use. Without a configuration,
 * com.widevine.alpha found in the manifest still gives "Widevine"; any system other than the two
 * known ones gives an empty label.
 */
function drmLabelOf(drm: EngineDrmConfig | null, keySystem: string): DrmLabel {
  const type = drm?.type ?? (keySystem === KEY_SYSTEMS.clearkey ? 'clearkey' : null);
  if (type === 'clearkey') return 'ClearKey';
  return type === 'widevine' || keySystem === KEY_SYSTEMS.widevine ? 'Widevine' : '';
}

function subscribe(shaka: DashLibrary, player: Shaka.Player, load: EngineLoad): void {
  const variantChanged = (event: Event): void => {
    // The old player can still send events after a new load has begun; they must not touch the new
    // stream's track list.
    if (!load.isCurrent()) return;
    const info = dashEngine(player).streamInfo();
    const { videoWidth, videoHeight } = load.element;
    log.info(
      'DASH variant changed',
      'event=playback.dash.variant.changed',
      load.label,
      `reason=${event.type}`,
      `size=${videoWidth}x${videoHeight}`,
      `video=${info?.videoCodec || 'unknown'}`,
      `audio=${info?.audioCodec || 'unknown'}`,
      `fps=${info?.frameRate ?? 0}`,
      load.mediaState(),
    );
    load.audioTracksUpdated();
  };
  // The engine sends "adaptation" when it changes the quality by itself and "variantchanged" when
  // the application chose; the reason in the log line tells them apart.
  player.addEventListener('adaptation', variantChanged);
  player.addEventListener('variantchanged', variantChanged);
  player.addEventListener('textchanged', () => load.subtitleTracksUpdated());
  // Shaka puts its error into the event's detail. All errors are logged, but only a critical one
  // ends the load, since the engine can go on after the others.
  player.addEventListener('error', (event) => {
    const error = (event as Event & { detail?: Shaka.util.Error }).detail;
    log.warn('DASH engine error', 'event=playback.dash.error', load.label, errorCodes(error));
    if (error?.severity === shaka.util.Error.Severity.CRITICAL) load.fail();
  });
}

// The engine's library, loaded when the first DASH stream is met and prepared once

export type DashLibrary = typeof Shaka;

/** ClearKey keys travel as a licence answer inside its own address. */
const INLINE_LICENSE = 'data:application/json;base64,';

/**
 * Holds the promise rather than the library, so callers who arrive during the import share it. A
 * later caller's importLibrary is not used while this is set.
 */
let loading: Promise<DashLibrary> | null = null;

/** One load for all who ask; after a failure the next one tries again. */
export function loadDashEngine(importLibrary = importShaka): Promise<DashLibrary> {
  loading ??= importLibrary()
    .then(prepareDashEngine)
    .catch((error: unknown) => {
      loading = null;
      libraryLog.warn('The DASH engine failed to load', 'event=playback.dash.library.failed', error);
      // Thrown again so that everyone waiting on this attempt sees it fail; only later calls get a
      // new one.
      throw error;
    });
  return loading;
}

async function importShaka(): Promise<DashLibrary> {
  return (await import('shaka-player')).default;
}

/** Throws when the host can't run the engine. */
function prepareDashEngine(shaka: DashLibrary): DashLibrary {
  // The polyfills come first, as they can add the very features that the support check looks for.
  shaka.polyfill.installAll();
  if (!shaka.Player.isBrowserSupported()) {
    throw new Error('This browser lacks the media source or encrypted media features of the DASH engine');
  }
  const { NetworkingEngine } = shaka.net;
  NetworkingEngine.registerScheme(
    'data',
    (address, request, type) => {
      // Only a licence request with exactly this beginning is answered. Any other address that
      // reaches this handler is rejected, a data address without base64 included.
      const inline = type === NetworkingEngine.RequestType.LICENSE && address.startsWith(INLINE_LICENSE);
      const answer = inline
        ? Promise.resolve({
            uri: address,
            originalUri: address,
            originalRequest: request,
            headers: { 'content-type': 'application/json' },
            data: Uint8Array.from(atob(address.slice(INLINE_LICENSE.length)), (byte) => byte.charCodeAt(0)),
          })
        : Promise.reject(new Error('Unsupported inline JSON license request'));
      // A scheme handler has to return an abortable operation. The answer is already at hand, so
      // there is nothing to abort.
      return shaka.util.AbortableOperation.notAbortable(answer);
    },
    NetworkingEngine.PluginPriority.FALLBACK,
  );
  return shaka;
}
