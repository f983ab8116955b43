/** Loads one programme guide in the background worker, and puts together what comes from there. */
import { loadFailureOf } from '../../worker/load-course';
import type { XMLTVLoadChunk, XMLTVLoadFailureDetails, XMLTVLoadResult } from '../../worker/xmltv-load';
import { createLogger } from '../log/logger';
import { runWorkerTask } from '../worker/app-worker';
import type { GuideData, Programme } from './guide-types';
import { ProgrammeTexts } from './programme-texts';
import type { XMLTVParserOptions } from './xmltv-parser';

const DEFAULT_TIMEOUT_MS = 30_000;

const logger = createLogger('XMLTVLoad');

/**
 * Fails with an error that `readXMLTVLoadFailure` explains.
 * @param onBroken gets what had come by then
 */
export async function requestXMLTVLoad(
  url: string,
  timeout = DEFAULT_TIMEOUT_MS,
  options: XMLTVParserOptions = {},
  onBroken?: (data: GuideData) => void,
): Promise<XMLTVLoadResult> {
  const start = performance.now();
  // When both sets are given, the log counts the ids alone.
  const wanted = options.channelIds ?? options.channelNames;
  logger.info(
    'XMLTV stream load started',
    'event=epg.xmltv.load.started',
    `filter=${wanted ? 'channel_subset' : 'none'}`,
    `items=${wanted?.size ?? 0}`,
    `timeoutMs=${timeout}`,
  );
  const assembler = new XMLTVBatchAssembler();
  try {
    // The caller's options come last, so a `nowMs` among them wins over the clock.
    const request = { url, timeout, options: { nowMs: Date.now(), ...options } };
    const result = await runWorkerTask('xmltv.load', request, (chunk) => {
      if (chunk.kind === 'progress') logProgress(chunk);
      else assembler.accept(chunk);
    });
    if (result.metrics.attempts > 1) logRetry();
    logCompleted(result);
    // The records came in chunks while the task ran. What the result itself holds as channels and
    // programmes is replaced by them.
    return { ...result, data: assembler.complete(result.data) };
  } catch (error) {
    const details = readXMLTVLoadFailure(error);
    if (details?.retried) logRetry();
    logFailure(error, details, Math.round(performance.now() - start));
    // Hands over what the newest attempt had brought, put in order like a finished guide; both
    // records are empty when nothing came. The caller still gets the error afterwards.
    onBroken?.(assembler.complete({ channels: {}, programmes: {} }));
    throw error;
  }
}

/** A guide that was packed when it was loaded. */
export async function unpackXMLTV(packed: Blob): Promise<GuideData> {
  // `complete` is called only once the task has resolved, so it reads the records after the chunks
  // have filled them.
  const assembler = new XMLTVBatchAssembler();
  return assembler.complete(await runWorkerTask('xmltv.unpack', packed, (chunk) => assembler.accept(chunk)));
}

/** Puts the batches of the newest reading together. */
export class XMLTVBatchAssembler {
  /**
   * The attempt whose batches count. Only a `reset` changes it, and never to a lower number.
   */
  private attempt = 0;
  private readonly texts = new ProgrammeTexts();
  /**
   * Without a prototype, an id from the guide such as "constructor" is a key like any other, and
   * looking it up finds nothing inherited.
   */
  private channels: GuideData['channels'] = Object.create(null);
  private programmes: GuideData['programmes'] = Object.create(null);
  /**
   * Ids of the lists in which some programme starts before the one received just ahead of it. Only
   * these are sorted at the end.
   */
  private readonly unordered = new Set<string>();

  accept(chunk: XMLTVLoadChunk): void {
    // Starts over with new objects, so programmes of an abandoned attempt can't appear twice
    // beside those of the next. A reset with a lower number changes nothing and is turned away
    // below.
    if (chunk.kind === 'reset' && chunk.attempt >= this.attempt) {
      this.attempt = chunk.attempt;
      this.channels = Object.create(null);
      this.programmes = Object.create(null);
      this.unordered.clear();
    }
    // A batch of attempt 1 that arrives after the reset to attempt 2 is ignored.
    if (chunk.attempt !== this.attempt) return;
    if (chunk.kind === 'channels') {
      for (const [id, channel] of chunk.entries) this.channels[id] = channel;
    } else if (chunk.kind === 'programmes') {
      for (const [id, programmes] of chunk.entries) this.append(id, programmes);
    }
  }

  /** @param data the worker's result, which lacks the records sent before */
  complete(data: GuideData): GuideData {
    const { channels, programmes } = this;
    // Sorts in place. Programmes with equal starts keep the order in which they came, since the
    // sort is stable.
    for (const id of this.unordered) programmes[id]?.sort((a, b) => a.start - b.start);
    return { ...data, channels, programmes };
  }

  /**
   * One channel's programmes may be spread over several batches, so the list of the earlier ones
   * is continued.
   */
  private append(id: string, received: readonly Programme[]): void {
    const list = this.programmes[id] ?? [];
    this.programmes[id] = list;
    for (const programme of received) {
      const last = list.at(-1);
      // Comparing neighbours is enough: a list that isn't rising has a step down somewhere. With
      // starts 3, 1, 2 the 1 marks the id, and the 2 needn't.
      if (last && programme.start < last.start) this.unordered.add(id);
      // `share` changes the received programme itself, giving it texts that earlier programmes
      // already hold where they are equal.
      list.push(this.texts.share(programme));
    }
  }
}

function logProgress(progress: Extract<XMLTVLoadChunk, { kind: 'progress' }>): void {
  logger.info(
    'XMLTV stream load progress',
    'event=epg.xmltv.load.progress',
    `attempt=${progress.attempt}`,
    `encoding=${progress.encoding}`,
    `bytes=${progress.inputBytes}`,
    `chunks=${progress.chunks}`,
  );
}

/**
 * Called after a load that succeeded as well as after one that failed, so the line is written when
 * the load is over and not when the second pass begins.
 */
function logRetry(): void {
  logger.info(
    'XMLTV stream requires a second pass',
    'event=epg.xmltv.load.retry',
    'reason=programme_before_channel',
  );
}

function logCompleted({ stats, metrics }: XMLTVLoadResult): void {
  logger.info(
    'XMLTV stream loaded',
    'event=epg.xmltv.load.completed',
    `transport=${metrics.transport}`,
    `encoding=${metrics.encoding}`,
    `attempts=${metrics.attempts}`,
    `bytes=${metrics.inputBytes}`,
    `chunks=${metrics.chunks}`,
    `programmes=${stats.programmesKept}`,
    `dropped=${stats.droppedBudget}`,
    `elapsedMs=${metrics.elapsedMs}`,
  );
}

function logFailure(error: unknown, details: XMLTVLoadFailureDetails | null, elapsedMs: number): void {
  const { pass, stage, reason, transport, encoding, inputBytes, chunks } = details ?? {};
  // With details the elapsed time is the one they carry. Without them only the time measured on
  // this side is known.
  const facts = details
    ? [
        `pass=${pass}`,
        `stage=${stage}`,
        `reason=${reason}`,
        `transport=${transport}`,
        `encoding=${encoding}`,
        `bytes=${inputBytes}`,
        `chunks=${chunks}`,
        `elapsedMs=${details.elapsedMs}`,
      ]
    : ['stage=worker', 'reason=exception', `elapsedMs=${elapsedMs}`];
  logger.error('XMLTV stream load failed', 'event=epg.xmltv.load.failed', ...facts, error);
}

/** How a load failed; null when the error says nothing about it. */
export function readXMLTVLoadFailure(error: unknown): XMLTVLoadFailureDetails | null {
  return loadFailureOf<XMLTVLoadFailureDetails>(error, 'XMLTVWorkerError');
}
