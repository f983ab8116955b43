/**
 * Playback on televisions, whose media element plays HLS, MPEG-TS and DASH itself. What such an element
 * doesn't tell about its stream is read from the manifest.
 */

import { CONFIG } from '../../../config/config';
import { readStreamMime, writeStreamMime } from '../../../services/cache/category-caches';
import { createLogger, elapsedSince } from '../../../services/log/logger';
import { FetchTextError, fetchText } from '../../../services/net/fetch-text';
import type { StreamProperties } from '../../../services/playlist/channel';
import { isDashManifest, sniffDashManifest } from '../../../services/streams/dash-manifest';
import { redactStreamUrl } from '../../../services/streams/redact-stream-url';
import {
  DASH,
  HLS,
  mimeFromExtension,
  mimeFromUrl,
  normalizeMimeType,
  streamFamilyKey,
} from '../../../services/streams/stream-type';
import {
  firstVariantUri,
  hlsAudioRenditions,
  hlsClosedCaptionRenditions,
  hlsSubtitleRenditions,
  hlsVariantFacts,
} from '../../../services/tracks/hls-master';
import type { ManifestTracks } from '../../../services/tracks/manifest-tracks';
import { type MpdDrm, type MpdSummary, parseMpd } from '../../../services/tracks/mpd-reader';
import type { AvplaySession } from '../../avplay-video/avplay-session';
import { avplayAvailable } from '../../avplay-video/avplay-video';
import type { DrmLabel } from './dash-engine';
import { type DrmConfig, drmConfigFromExtras, type EngineDrmConfig, keySystemNameOf } from './drm-config';
import type { EngineLoad } from './playback-engine';
import type { PlayReadyClient, PlayReadyLicense } from './playready-client';
import { detectContentType } from './stream-probe';

/**
 * What the player needs from its owner. For HLS `onManifest` comes after the element was started,
 * for DASH before anything plays; it isn't called when the manifest can't be read.
 */
export interface NativePlaybackHost {
  onManifest(tracks: ManifestTracks): void;
  /** Widevine and ClearKey are the DASH engine's on televisions too. */
  playWithDash(load: EngineLoad, drm: EngineDrmConfig): Promise<void>;
  setDrm(label: DrmLabel): void;
}

const log = createLogger('Player');

/**
 * Plays one load at a time. `load` picks the way by type, and after its awaits it asks
 * `isCurrent()` before touching the element, since a newer load may own it by then. A new load
 * ends only the previous manifest read by itself; the AVPlay session and the PlayReady client are
 * let go in `release`.
 */
export class NativePlayback {
  /**
   * Created at the first PlayReady load and kept after `release`, so later loads prepare the same
   * client again.
   */
  private playReadyDrm: PlayReadyClient | null = null;
  private avplay: AvplaySession | null = null;
  private manifest: AbortController | null = null;

  constructor(private readonly host: NativePlaybackHost) {}

  async load(
    load: EngineLoad,
    extras: StreamProperties | null,
    direct: boolean,
    superseded: AbortSignal,
  ): Promise<void> {
    // A direct address skips both the type lookup and the manifest, so no tracks are reported for
    // it.
    if (direct) {
      await this.playFile(load);
      return;
    }
    const mime = await this.streamMime(load.url, superseded);
    if (!load.isCurrent()) return;
    log.info(
      'Selected native playback',
      'event=playback.path.native',
      load.label,
      `type=${mime || '(none)'}`,
    );
    if (mime === DASH) {
      await this.playDash(load, extras);
      return;
    }
    // HLS starts before its manifest is read, because the tracks only add to what already plays.
    // DASH has to wait for the manifest, whose protection decides who plays it.
    playSource(load, mime);
    if (mime === HLS) await this.readManifest(load, 'hls');
  }

  /** Ends what belongs to the current load. */
  release(): void {
    this.manifest?.abort();
    this.manifest = null;
    this.avplay?.release();
    this.avplay = null;
    this.playReadyDrm?.release();
  }

  private async playFile(load: EngineLoad): Promise<void> {
    // Both the platform's answer and the `webapis` object are needed; without either, the film
    // goes to the media element like any other source.
    const player = avplayAvailable() ? globalThis.webapis?.avplay : null;
    if (!player) {
      playSource(load, mimeFromExtension(load.url));
      return;
    }
    const { attachAvplay } = await import('../../avplay-video/attach-avplay');
    // The import may have taken a while; attaching now for an old load would take the element from
    // the newer one.
    if (!load.isCurrent()) return;
    const url = `url=${redactStreamUrl(load.url)}`;
    log.info('Selected AVPlay', 'event=playback.path.avplay', load.label, 'reason=direct', url);
    this.avplay = attachAvplay(load.element, load.url, player);
  }

  /** From the address, else as found out earlier for its family of streams, else from the server. */
  private async streamMime(url: string, superseded: AbortSignal): Promise<string> {
    const family = streamFamilyKey(url);
    // The cache is read only when the address tells nothing, and the server is asked only when
    // both fail.
    const known = mimeFromUrl(url) || (await readStreamMime(family));
    if (known) return known;
    const answer = await detectContentType(url, superseded);
    const mime = normalizeMimeType(answer);
    // `application/octet-stream` says too little to be remembered for the whole family, so it
    // counts for this load alone. The write isn't awaited, which keeps the cache from delaying
    // playback.
    if (mime && !answer.startsWith('application/octet-stream')) void writeStreamMime(family, mime);
    return mime;
  }

  private async playDash(load: EngineLoad, extras: StreamProperties | null): Promise<void> {
    const named = drmConfigFromExtras(extras);
    // Read even when the playlist names the protection, because the same read reports the tracks.
    const summary = await this.readManifest(load, 'dash');
    if (!load.isCurrent()) return;
    // The playlist wins over the manifest. A failed read gives null, and with nothing named in the
    // playlist the stream is then played as unprotected.
    const drm = named ?? configFromManifest(summary?.drm ?? null);
    switch (drm?.type) {
      case 'widevine':
      case 'clearkey':
        return this.host.playWithDash(load, drm);
      case 'playready':
        return this.playWithPlayReady(load, drm);
      case 'unsupported': {
        const type = `type=${keySystemNameOf(drm)}`;
        log.warn('Unsupported DASH DRM', 'event=playback.dash.drm.unsupported', load.label, type);
        return load.fail();
      }
      default:
        return playSource(load, dashSourceType());
    }
  }

  private async playWithPlayReady(
    load: EngineLoad,
    drm: PlayReadyLicense & { unsupportedOptions: string[] },
  ): Promise<void> {
    // Options that can't be honoured are only logged; the setup goes on without them.
    if (drm.unsupportedOptions.length > 0) {
      log.warn(
        'Ignoring unsupported native PlayReady options',
        'event=playback.dash.drm.options.unsupported',
        `options=${drm.unsupportedOptions.join(',')}`,
      );
    }
    try {
      const { PlayReadyClient } = await import('./playready-client');
      if (!load.isCurrent()) return;
      this.playReadyDrm ??= new PlayReadyClient();
      // The callback needs its own `isCurrent()` check, as the one after the await doesn't cover
      // it: a rights error of an old load must not fail the load that replaced it.
      const clientId = await this.playReadyDrm.prepare(drm, ({ errorState }) => {
        if (!load.isCurrent()) return;
        log.warn('PlayReady rights error', 'event=playback.dash.drm.rights', `state=${errorState}`);
        load.fail();
      });
      // Without a client id no source is set, and `fail` isn't called here either.
      if (clientId === null || !load.isCurrent()) return;
      log.info('PlayReady DRM ready', 'event=playback.dash.drm.ready', load.label);
      this.host.setDrm('PlayReady');
      // The source comes last because its type carries the client id, which exists only once the
      // client is prepared.
      playSource(load, dashSourceType(clientId));
    } catch (error) {
      if (!load.isCurrent()) return;
      log.warn('PlayReady setup failed', 'event=playback.dash.drm.failed', load.label, error);
      load.fail();
    }
  }

  private readManifest(load: EngineLoad, format: 'hls' | 'dash') {
    // At most one manifest read is alive. The controller is kept so that `release` can end the
    // read too.
    this.manifest?.abort();
    this.manifest = new AbortController();
    return loadManifest(load.url, format, this.manifest.signal, (tracks) => this.host.onManifest(tracks));
  }
}

/** A source child instead of the attribute: only it can name the type. */
function playSource({ element, url, start }: EngineLoad, type: string): void {
  const source = document.createElement('source');
  source.src = url;
  if (type) source.type = type;
  // A `src` attribute would win over the source child, so it has to go first.
  element.removeAttribute('src');
  element.replaceChildren(source);
  // An element that already has a resource doesn't look at changed source children until `load()`
  // is called.
  element.load();
  // Called without its object because of the destructuring, so an implementation of `start` can't
  // rely on `this`.
  start('native');
}

/** The type with the hint that makes the television use its DASH player, and its DRM client if any. */
function dashSourceType(clientId?: string): string {
  // The bare type has no room for a client id, so the setting counts only for streams without
  // PlayReady.
  if (clientId === undefined && CONFIG.PLAYER.DASH_SOURCE === 'bare') return DASH;
  const option = clientId === undefined ? {} : { option: { drm: { type: 'playready', clientId } } };
  // Without a client this is `{"mediaTransportType":"MPEG-DASH"}`; with client id `c1`,
  // `"option":{"drm":{"type":"playready","clientId":"c1"}}` follows inside the braces. The JSON is
  // percent-encoded below, as its quotes and commas don't fit a MIME parameter.
  const hint = JSON.stringify({ mediaTransportType: 'MPEG-DASH', ...option });
  return `video/mp4;mediaOption=${encodeURIComponent(hint)}`;
}

/** What the manifest's own protection asks for, when the playlist says nothing. */
function configFromManifest(drm: MpdDrm | null): DrmConfig | null {
  const empty = { licenseUrl: '', unsupportedOptions: [] };
  switch (drm?.type) {
    case 'widevine':
      return { type: 'widevine', headers: {}, ...empty };
    case 'clearkey':
      return { type: 'clearkey', headers: {}, clearKeys: {}, ...empty };
    case 'playready':
      return { type: 'playready', customData: '', ...empty };
    case 'unsupported':
      return { type: 'unsupported', value: drm.scheme };
    default:
      return null;
  }
}

// What such an element doesn't tell: the manifest

type TrackLists = Pick<ManifestTracks, 'audio' | 'subtitles' | 'closedCaptions' | 'variants'>;

/** Answers a DASH manifest's summary; null for HLS, after a failure, and when aborted. */
async function loadManifest(
  url: string,
  format: 'hls' | 'dash',
  signal: AbortSignal,
  onTracks: (tracks: ManifestTracks) => void,
): Promise<MpdSummary | null> {
  const { MPD_MAX_BYTES, MANIFEST_MAX_BYTES, MANIFEST_TIMEOUT } = CONFIG.PLAYER;
  const isDash = format === 'dash';
  const startedAt = performance.now();
  try {
    const text = await fetchText(
      url,
      isDash ? MPD_MAX_BYTES : MANIFEST_MAX_BYTES,
      MANIFEST_TIMEOUT,
      signal,
      isDash ? sniffDashManifest : '#EXTM3U',
    );
    // No await follows, so tracks of an aborted read can't reach the host.
    if (signal.aborted) return null;
    // The error goes to the catch below, so a wrong document is logged and answered with null like
    // a failed fetch.
    if (isDash && !isDashManifest(text)) {
      throw new FetchTextError('invalid_content', 'Response is not an MPD');
    }
    const size = `bytes=${text.length}`;
    log.debug(
      'Manifest fetched',
      'event=playback.manifest.fetched',
      `format=${format}`,
      size,
      elapsedSince(startedAt),
    );
    const summary = isDash ? parseMpd(text, url) : null;
    const lists = summary ?? hlsTracks(text, url);
    logTracks(lists);
    // Looked up only for an HLS master with subtitles. In a master whose first variant is
    // `hd.m3u8`, that is the address next to the master; otherwise the key is left out below.
    const variant = !isDash && lists.subtitles.length > 0 ? resolve(firstVariantUri(text), url) : '';
    // A single audio track offers no choice and is reported as none: one rendition gives an empty
    // list, two give both.
    onTracks({
      audio: lists.audio.length > 1 ? lists.audio : [],
      subtitles: lists.subtitles,
      closedCaptions: lists.closedCaptions,
      variants: lists.variants,
      masterUrl: lists.subtitles.length > 0 ? url : '',
      ...(variant ? { videoVariantUrl: variant } : {}),
    });
    return summary;
  } catch (error) {
    // An aborted read is expected when a newer load begins, so it isn't logged.
    if (!signal.aborted)
      log.warn('Manifest fetch failed', 'event=playback.manifest.failed', elapsedSince(startedAt), error);
    return null;
  }
}

function hlsTracks(master: string, url: string): TrackLists {
  return {
    audio: hlsAudioRenditions(master),
    subtitles: hlsSubtitleRenditions(master).map((rendition) =>
      rendition.uri ? { ...rendition, uri: resolve(rendition.uri, url) || rendition.uri } : rendition,
    ),
    closedCaptions: hlsClosedCaptionRenditions(master),
    variants: hlsVariantFacts(master),
  };
}

function logTracks({ audio, subtitles, closedCaptions, variants }: TrackLists): void {
  const names = (tracks: { name: string; lang: string }[]) =>
    tracks.map(({ name, lang }) => name || lang || '?').join(', ');
  if (audio.length > 1) log.info('manifest audio:', names(audio));
  if (subtitles.length > 0) log.info('manifest subtitles:', names(subtitles));
  if (closedCaptions.length > 0) {
    const services = closedCaptions.map(({ instreamId, name }) => instreamId || name || '?');
    log.info('manifest closed captions:', services.join(', '));
  }
  if (variants.length > 0) log.info('manifest variants:', variants.length);
}

/** Empty when there is nothing to resolve or it can't be done. */
function resolve(address: string | null, base: string): string {
  // `URL.parse` answers null where the `URL` constructor would throw, so one bad address doesn't
  // cost the whole manifest.
  return address === null ? '' : (URL.parse(address, base)?.href ?? '');
}
