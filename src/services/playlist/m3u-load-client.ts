/** Loads a playlist in the background worker, or on the page where there is none. */
import { loadFailureOf } from '../../worker/load-course';
import {
  type M3ULoadChunk,
  type M3ULoadFailureDetails,
  type M3ULoadRequest,
  type M3ULoadResult,
  runM3ULoad,
} from '../../worker/m3u-load';
import { createLogger } from '../log/logger';
import { createInterner } from '../shared-texts';
import { runWorkerTask } from '../worker/app-worker';
import type { XtreamLiveStream } from '../xtream/xtream-records';
import type { Channel } from './channel';
import { liveFilterKind } from './live-catalog-matcher';

/**
 * Running totals since the start of the load, not amounts since the last report.
 * `channelsProcessed` is the sum of kept and dropped.
 */
export interface M3ULoadProgress {
  inputBytes: number;
  chunks: number;
  channelsProcessed: number;
  channelsKept: number;
  channelsDropped: number;
}

const DEFAULT_TIMEOUT_MS = 30_000;

const logger = createLogger('M3ULoad');

/**
 * All channels of a playlist. With an account's live catalogue, only those it confirms. Fails with an error
 * that `readM3ULoadFailure` explains.
 */
export async function loadM3UStream(
  url: string,
  timeoutMs = DEFAULT_TIMEOUT_MS,
  liveStreams?: readonly XtreamLiveStream[],
  xtreamBaseUrl = '',
  onProgress?: (progress: M3ULoadProgress) => void,
): Promise<M3ULoadResult> {
  const start = performance.now();
  // Serves the log lines here, and stands in when a failure carries no details. An empty list of
  // live streams still counts as a catalogue.
  const filter = liveFilterKind(liveStreams !== undefined, xtreamBaseUrl);
  logger.info(
    'M3U stream load started',
    'event=playlist.m3u.load.started',
    `filter=${filter}`,
    `items=${liveStreams?.length ?? 0}`,
    `timeoutMs=${timeoutMs}`,
  );

  const request: M3ULoadRequest = { url, timeout: timeoutMs };
  if (liveStreams) {
    // The matcher reads just these two fields, so the rest of each record need not be copied to
    // the worker.
    request.xtreamLive = liveStreams.map(({ streamId, directSource }) => ({ streamId, directSource }));
  }
  if (xtreamBaseUrl) request.xtreamBaseUrl = xtreamBaseUrl;

  const channels: Channel[] = [];
  const sharedGroup = createInterner(); // on its way every channel got its own copy of its group's name
  // Both the chunks and the final result pass through here, so the list keeps the order of arrival
  // and equal group names share one string.
  const take = (received: readonly Channel[]) => {
    for (const channel of received) {
      channel.group = sharedGroup(channel.group);
      channels.push(channel);
    }
  };
  // Either kind of chunk carries the totals, so progress is reported for both; those without
  // channels are also logged.
  const receive = (chunk: M3ULoadChunk) => {
    if (chunk.kind === 'channels') take(chunk.channels);
    else logProgress(chunk);
    onProgress?.({
      inputBytes: chunk.inputBytes,
      chunks: chunk.chunks,
      channelsProcessed: chunk.channelsEmitted + chunk.channelsDropped,
      channelsKept: chunk.channelsEmitted,
      channelsDropped: chunk.channelsDropped,
    });
  };
  try {
    const { data, metrics } = await runLoad(request, receive);
    // The result holds the channels that no chunk has brought. They are the last of the playlist,
    // so they must be added after the chunks.
    take(data.channels);
    logCompleted(metrics);
    // `data.channels` is just that remainder; the gathered list has to replace it, or the caller
    // would miss the batches.
    return { data: { ...data, channels }, metrics };
  } catch (error) {
    // Null when the error did not come from the load itself. The log then names the stage "worker"
    // and takes the time measured here.
    const details = readM3ULoadFailure(error);
    logger.error(
      'M3U stream load failed',
      'event=playlist.m3u.load.failed',
      `stage=${details?.stage ?? 'worker'}`,
      `reason=${details?.reason ?? 'exception'}`,
      `filter=${details?.filter ?? filter}`,
      `bytes=${details?.inputBytes ?? 0}`,
      `chunks=${details?.chunks ?? 0}`,
      `elapsedMs=${details?.elapsedMs ?? Math.round(performance.now() - start)}`,
      error,
    );
    // The same error goes on, so that the caller can read its details with `readM3ULoadFailure`.
    throw error;
  }
}

/**
 * Either way the chunks arrive through `receive` as copies, and the promise brings the rest, so
 * the caller need not know where the load ran.
 */
function runLoad(request: M3ULoadRequest, receive: (chunk: M3ULoadChunk) => void): Promise<M3ULoadResult> {
  if (typeof Worker === 'undefined') {
    // copied as on the way from a worker: the channels would hold on to the playlist's whole text
    return runM3ULoad(request, (chunk) => receive(structuredClone(chunk)));
  }
  return runWorkerTask('m3u.load', request, receive);
}

function logProgress(chunk: M3ULoadChunk): void {
  logger.info(
    'M3U stream load progress',
    'event=playlist.m3u.load.progress',
    `bytes=${chunk.inputBytes}`,
    `chunks=${chunk.chunks}`,
    `emitted=${chunk.channelsEmitted}`,
    `dropped=${chunk.channelsDropped}`,
  );
}

function logCompleted(metrics: M3ULoadResult['metrics']): void {
  logger.info(
    'M3U stream loaded',
    'event=playlist.m3u.load.completed',
    `transport=${metrics.transport}`,
    `filter=${metrics.filter}`,
    `bytes=${metrics.inputBytes}`,
    `chunks=${metrics.chunks}`,
    `kept=${metrics.channelsKept}`,
    `dropped=${metrics.channelsDropped}`,
    `elapsedMs=${metrics.elapsedMs}`,
  );
}

/** How a load failed; null when the error says nothing about it. */
export function readM3ULoadFailure(error: unknown): M3ULoadFailureDetails | null {
  return loadFailureOf<M3ULoadFailureDetails>(error, 'M3UWorkerError');
}
