/** Plays HLS streams, and keeps them going through a few errors in a row. */

import type Hls from 'hls.js';
import type { ErrorData } from 'hls.js';
import { CONFIG } from '../../../config/config';
import { createLogger } from '../../../services/log/logger';
import { hlsAudioOptions, toTrackOptions } from '../../../services/tracks/track-options';
import { classifyRefusal } from '../stream-refusal';
import type { EngineLoad, PlaybackEngine } from './playback-engine';
import { readStreamAccount } from './request-headers';
import { codecBlindPlaylistLoader, openedPlaylistLoader, stableHlsLoaders } from './stable-hls-loaders';
import type { OpenedPlaylist } from './stream-probe';

type HlsClass = typeof Hls;

/** The engine's own words when it passes over sound that can't be decoded here. It tells of that nowhere else. */
const UNKNOWN_SOUND = /audio found, not supported/;

const log = createLogger('Player');

/** The engine's library, loaded on first use. */
export async function loadHlsLibrary(): Promise<HlsClass> {
  return (await import('hls.js')).default;
}

/** Starts the engine. Without one that runs here the element plays the address itself. */
export function loadWithHls(
  HlsEngine: HlsClass | null,
  load: EngineLoad,
  headers: Readonly<Record<string, string>>,
  playlist: OpenedPlaylist | null,
): PlaybackEngine | null {
  if (!HlsEngine?.isSupported()) {
    log.warn('No HLS engine', 'event=playback.path.direct', load.label, 'reason=hls-unsupported');
    load.playDirectly();
    return null;
  }
  let hls: Hls | null = null;
  let hasUnknownSound = false;
  const ignore = () => {};
  const noteSound = (text: string) => {
    hasUnknownSound ||= UNKNOWN_SOUND.test(text);
  };
  try {
    const { url, headersFor } = readStreamAccount(load.url);
    const loaders = stableHlsLoaders(HlsEngine);
    hls = new HlsEngine({
      maxBufferLength: CONFIG.PLAYER.BUFFER_LENGTH,
      enableWorker: false,
      debug: { trace: ignore, debug: ignore, log: noteSound, info: ignore, warn: ignore, error: ignore },
      // Without it a live channel has a finite length, and no window to rewind in.
      liveDurationInfinity: true,
      ...loaders,
      ...(playlist && { pLoader: openedPlaylistLoader(loaders, url, playlist) }),
      xhrSetup(request, fileUrl) {
        request.open('GET', fileUrl, true);
        const all = { ...headers, ...headersFor(fileUrl) };
        for (const [name, value] of Object.entries(all)) request.setRequestHeader(name, value);
      },
    });
    subscribe(HlsEngine, hls, load, url, () => hasUnknownSound);
    hls.loadSource(url);
    hls.attachMedia(load.element);
    return hlsEngine(hls, load.element);
  } catch (error) {
    log.warn('HLS engine failed to start', 'event=playback.hls.init.failed', load.label, error);
    hls?.destroy();
    load.playDirectly();
    return null;
  }
}

/** The engine's tracks and facts in the player's terms. */
function hlsEngine(hls: Hls, element: HTMLVideoElement): PlaybackEngine {
  return {
    audioOptions: () => hlsAudioOptions(hls.audioTracks, hls.audioTrack),
    setAudioTrack(index) {
      if (index < 0 || index >= hls.audioTracks.length) return false;
      hls.audioTrack = index;
      return true;
    },
    subtitleOptions: () => toTrackOptions(hls.subtitleTracks, hls.subtitleTrack),
    setSubtitleTrack(index) {
      hls.subtitleDisplay = index >= 0;
      if (index < hls.subtitleTracks.length) hls.subtitleTrack = index;
      return true;
    },
    streamInfo() {
      const level = hls.levels[hls.loadLevel];
      return {
        videoCodec: level?.videoCodec ?? '',
        audioCodec: level?.audioCodec ?? '',
        videoRange: level?.videoRange ?? '',
        frameRate: level?.frameRate ?? 0,
        audioChannels: hls.audioTracks[hls.audioTrack]?.channels ?? '',
      };
    },
    liveStart: () => hls.latestLevelDetails?.fragmentStart ?? null,
    liveDelay: () => hls.targetLatency,
    destroy() {
      hls.destroy();
      // Ended just as it attaches, the engine leaves its source behind, whose error would meet the next stream.
      if (!element.src.startsWith('blob:')) return;
      element.removeAttribute('src');
      element.load();
    },
  };
}

function subscribe(
  HlsEngine: HlsClass,
  hls: Hls,
  load: EngineLoad,
  url: string,
  hasUnknownSound: () => boolean,
): void {
  const { Events, ErrorTypes, ErrorDetails } = HlsEngine;
  const { HLS_MAX_RECOVERIES } = CONFIG.PLAYER;
  /** Restarts since a fragment with picture or sound was last buffered. */
  let recoveries = 0;
  let hasMedia = false;
  let isCodecBlind = false;

  const recover = ({ type, details, fatal, response }: ErrorData): void => {
    const fields = [load.label, `type=${type}`, `details=${details}`, `fatal=${fatal}`];
    log.warn('HLS engine error', 'event=playback.hls.error', ...fields);
    if (!fatal) return;
    if (details === ErrorDetails.MANIFEST_INCOMPATIBLE_CODECS_ERROR && !isCodecBlind) {
      isCodecBlind = true; // some providers name codecs that don't exist, or aren't the stream's
      hls.config.pLoader = codecBlindPlaylistLoader(stableHlsLoaders(HlsEngine));
      hls.loadSource(url);
      return;
    }
    const isNetwork = type === ErrorTypes.NETWORK_ERROR;
    const refusal = isNetwork && !hasMedia ? classifyRefusal(response?.code ?? 0) : null;
    const isRefused = refusal !== null && refusal.kind !== 'server'; // asked again it would say the same
    const isOver = recoveries >= HLS_MAX_RECOVERIES || isRefused;
    if (isOver || !(isNetwork || type === ErrorTypes.MEDIA_ERROR)) {
      load.fail(response?.code);
      return;
    }
    recoveries++;
    const attempt = `attempt=${recoveries}/${HLS_MAX_RECOVERIES}`;
    if (isNetwork) {
      log.info('Loading the stream again', 'event=playback.hls.recover.network', load.label, attempt);
      // Without a manifest there is nothing to go on with, and the engine would wait for ever.
      if (hls.levels.length === 0) hls.loadSource(url);
      else hls.startLoad();
    } else {
      log.info('Recovering the media buffer', 'event=playback.hls.recover.media', load.label, attempt);
      hls.recoverMediaError();
    }
  };

  hls.on(Events.AUDIO_TRACKS_UPDATED, () => load.audioTracksUpdated());
  // The engine makes its own choice right after it has told of the tracks, and would undo the viewer's.
  hls.on(Events.SUBTITLE_TRACKS_UPDATED, () => queueMicrotask(() => load.subtitleTracksUpdated()));
  hls.on(Events.MANIFEST_PARSED, () => {
    log.info('Manifest parsed', 'event=playback.manifest.parsed', load.label, 'path=hls');
    load.start('hls');
  });
  hls.on(Events.FRAG_BUFFERED, (_event, { frag }) => {
    const { audio, video, audiovideo } = frag.elementaryStreams;
    if (!audio && !video && !audiovideo) return; // the engine also tells of fragments in which it found nothing
    const isSilent = !audio && !audiovideo && hls.audioTracks.length === 0;
    if (!hasMedia && isSilent && hasUnknownSound()) load.soundMissing();
    recoveries = 0;
    hasMedia = true;
  });
  hls.on(Events.ERROR, (_event, data) => recover(data));
}
