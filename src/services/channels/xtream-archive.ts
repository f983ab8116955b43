/** Marks the channels of an Xtream account whose programmes its archive keeps. */
import { createLogger } from '../log/logger';
import type { Channel } from '../playlist/channel';
import { createLiveCatalogMatcher, type LiveCatalogMatcher } from '../playlist/live-catalog-matcher';
import { type LiveOutput, type XtreamCredentials, xtreamTimeshiftTemplate } from '../streams/xtream-urls';
import { eachInTurns, runInTurns } from '../timing/page-turns';
import type { XtreamClient } from '../xtream/xtream-client';
import type { XtreamLiveStream, XtreamServerClock } from '../xtream/xtream-records';

const logger = createLogger('Playlist');

export interface LoadedAccount {
  client: XtreamClient;
  credentials: XtreamCredentials;
  sourceId: string;
  output: LiveOutput;
  /** Its live catalogue. */
  streams: readonly XtreamLiveStream[];
}

/**
 * Changes the given channels in place. The archived streams are gathered first, then the clock is
 * fetched once, and only then are the channels marked in turns.
 */
export async function applyXtreamCatchup(
  channels: readonly Channel[],
  { client, credentials, sourceId, output, streams }: LoadedAccount,
): Promise<void> {
  const archived = new Map(
    streams.filter(({ archive }) => archive).map((stream) => [stream.streamId, stream]),
  );
  // Without an archived stream nothing could be marked, so the request for the clock is spared.
  if (!archived.size) return;
  const clock = await client.getServerClock();
  const streamIdOf = streamFinder(streams, credentials.baseUrl);

  let enabled = 0;
  let unmatched = 0;
  const mark = (channel: Channel) => {
    const streamId = streamIdOf(channel);
    const stream = archived.get(streamId);
    if (!stream) {
      // An empty id means that the catalogue has no such stream. A stream that is found but has no
      // archive is normal and isn't counted.
      if (!streamId) unmatched++;
      return;
    }
    // Stream and account are noted even for a channel that brings its own catch-up source. That
    // source, its kind and its days stay untouched, and `enabled` doesn't count it.
    channel.catchupStreamId = streamId;
    channel.catchupAccountId = sourceId;
    if (!channel.catchupSource) {
      channel.catchup = 'xtream';
      channel.catchupSource = xtreamTimeshiftTemplate(credentials, streamId, output);
      channel.catchupDays = stream.archiveDurationDays;
      enabled++;
    }
    // Applies to channels with their own source too. Without a clock the channel keeps the time
    // values it has.
    if (clock) applyClock(channel, clock);
  };
  // The counters below are complete only after this wait.
  await runInTurns(eachInTurns(channels, mark));

  logger.info(
    'Xtream catch-up matching completed',
    'event=xtream.catchup.matched',
    `streams=${streams.length}`,
    `archived=${archived.size}`,
    `enabled=${enabled}`,
    `unmatched=${unmatched}`,
  );
  if (unmatched) {
    logger.warn(
      'Xtream catch-up streams could not be matched',
      'event=xtream.catchup.unmatched',
      `channels=${unmatched}`,
    );
  }
}

/** The channel's stream in the catalogue, or empty. The load has told most; addresses tell the rest. */
function streamFinder(streams: readonly XtreamLiveStream[], baseUrl: string): (channel: Channel) => string {
  const ids = new Set(streams.map(({ streamId }) => streamId));
  let match: LiveCatalogMatcher | null = null;
  return ({ catchupStreamId, url }) => {
    // An id set earlier counts only if this catalogue contains it; otherwise the address decides.
    if (catchupStreamId && ids.has(catchupStreamId)) return catchupStreamId;
    // Made for the first channel that needs it and then reused, so a list whose ids are all known
    // never pays for it.
    match ??= createLiveCatalogMatcher(streams, baseUrl);
    return match(url);
  };
}

function applyClock(channel: Channel, { timeZone, offsetMinutes }: XtreamServerClock): void {
  if (timeZone) channel.catchupTimeZone = timeZone;
  // Compared with null because 0 is a real offset and has to be stored.
  if (offsetMinutes !== null) channel.catchupTimeOffsetMinutes = offsetMinutes;
}
