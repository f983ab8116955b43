/** Fetches a stream's manifest and reports the tracks and variants it names. */

import { CONFIG } from '../../../config/config';
import { createLogger } from '../../../services/log/logger';
import { FetchTextError, fetchText } from '../../../services/net/fetch-text';
import { isDashManifest, sniffDashManifest } from '../../../services/streams/dash-manifest';
import {
  firstVariantUri,
  hlsAudioRenditions,
  hlsClosedCaptionRenditions,
  hlsSubtitleRenditions,
  hlsVariantFacts,
} from '../../../services/tracks/hls-master';
import type { ManifestTracks } from '../../../services/tracks/manifest-tracks';
import { type MpdSummary, parseMpd } from '../../../services/tracks/mpd-reader';

/**
 * The part of the report that both formats can fill; the addresses are added in loadManifest.
 */
type TrackLists = Pick<ManifestTracks, 'audio' | 'subtitles' | 'closedCaptions' | 'variants'>;

const log = createLogger('Player');

/** Answers a DASH manifest's summary; null for HLS, after a failure, and when aborted. */
export async function loadManifest(
  url: string,
  format: 'hls' | 'dash',
  signal: AbortSignal,
  onTracks: (tracks: ManifestTracks) => void,
): Promise<MpdSummary | null> {
  const { MPD_MAX_BYTES, MANIFEST_MAX_BYTES, MANIFEST_TIMEOUT } = CONFIG.PLAYER;
  const isDash = format === 'dash';
  const startedAt = performance.now();
  const elapsed = () => `elapsed=${Math.round(performance.now() - startedAt)}ms`;
  try {
    const text = await fetchText(
      url,
      isDash ? MPD_MAX_BYTES : MANIFEST_MAX_BYTES,
      MANIFEST_TIMEOUT,
      signal,
      isDash ? sniffDashManifest : '#EXTM3U',
    );
    // An abort during the fetch ends here without a report. Nothing below waits, so the tracks of
    // a stream that was given up in the meantime don't reach onTracks.
    if (signal.aborted) return null;
    // The throw lands in the catch below, so a wrong document is logged and answered with null
    // like a failed fetch.
    if (isDash && !isDashManifest(text)) {
      throw new FetchTextError('invalid_content', 'Response is not an MPD');
    }
    const size = `bytes=${text.length}`;
    log.debug('Manifest fetched', 'event=playback.manifest.fetched', `format=${format}`, size, elapsed());
    // A DASH summary also serves as the track lists; for HLS it is null, and the lists are read
    // from the master playlist instead.
    const summary = isDash ? parseMpd(text, url) : null;
    const lists = summary ?? hlsTracks(text, url);
    logTracks(lists);
    // Looked up only for HLS with subtitles. When it comes out empty, videoVariantUrl is left out
    // of the report altogether.
    const variant = !isDash && lists.subtitles.length > 0 ? resolve(firstVariantUri(text), url) : '';
    // A single audio track is no choice, so it is reported as an empty list; two or more are
    // passed on whole. This happens before the summary is returned, and an error thrown by the
    // callback counts as a failed manifest.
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
    if (!signal.aborted)
      log.warn('Manifest fetch failed', 'event=playback.manifest.failed', elapsed(), error);
    return null;
  }
}

/**
 * Subtitle addresses are made absolute: subs/en.m3u8 in a master at /live/master.m3u8 becomes
 * /live/subs/en.m3u8 on the same host. One that can't be resolved stays as written.
 */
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
  // A track without a name goes by its language, and one with neither shows as "?".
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
  // URL.parse answers null for a bad address where the URL constructor would throw, so one broken
  // entry doesn't cost the whole manifest.
  return address === null ? '' : (URL.parse(address, base)?.href ?? '');
}
