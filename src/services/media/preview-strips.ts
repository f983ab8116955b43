/**
 * Strips of small pictures, spread over a film, that show where the viewer is seeking to. A strip is made in the
 * background before its film plays, out of a Matroska copy with H.264 video; afterwards nothing is read for it.
 */

import { CONFIG } from '../../config/config';
import { clamp } from '../clamp';
import { createLogger, elapsedSince } from '../log/logger';
import { waitForInputIdle } from '../timing/input-yield';
import { H264, type KeyframeIndex, mkvKeyframeIndex } from './keyframe-index';
import { isMatroskaUrl } from './matroska';
import { queueMediaRead } from './media-reads';
import { createRangeReader } from './range-reader';
import { canDecodeThumbnails, ThumbnailDecoder } from './thumbnail-decoder';

export interface PreviewPicture {
  /** The place in the film. */
  seconds: number;
  url: string;
}

/** A build going on. */
export interface PreviewStripHandle {
  /** Until the build has ended, for whatever reason. */
  readonly active: boolean;
  /** Completes when nothing is read any more. */
  stop(): Promise<void>;
}

export interface ResumeWindow {
  /** The slot where the viewer goes on, and how many around it come first. */
  index: number;
  before: number;
  after: number;
}

const {
  PREVIEW_MAX_FRAMES,
  PREVIEW_RESUME_AFTER_S,
  PREVIEW_RESUME_BEFORE_S,
  PREVIEW_SPACING_S,
  PREVIEW_STRIPS_KEPT,
} = CONFIG.PLAYER;

/** Seconds: a picture farther from the place would mislead. */
const MAX_DISTANCE = 60;
const KEY_SILENCE_MS = 1000;
/** This many pictures of the whole film come before those around the resume point. */
const COARSE_FRAMES = 8;
const FIRST_PASS_FRAMES = 48;

const log = createLogger('PreviewStrip');

/** By strip key, the newest last. */
const strips = new Map<string, PreviewStripStore>();
/** Copies that show another copy's strip. */
const aliases = new Map<string, string>();
const failedKeys = new Set<string>();

/** The pictures of one copy. */
export class PreviewStripStore {
  /** By time. */
  readonly thumbs: PreviewPicture[] = [];
  /** Seconds that the strip covers; 0 until they are known. */
  span = 0;
  complete = false;
  /** Slots that a later build leaves out. */
  readonly doneTargets = new Set<number>();

  get count(): number {
    return this.thumbs.length;
  }

  has(seconds: number): boolean {
    return this.thumbs.some((thumb) => thumb.seconds === seconds);
  }

  add(thumb: PreviewPicture): void {
    if (this.has(thumb.seconds)) return;
    const at = this.thumbs.findIndex(({ seconds }) => seconds > thumb.seconds);
    this.thumbs.splice(at < 0 ? this.count : at, 0, thumb);
  }

  nearest(seconds: number): PreviewPicture | null {
    let nearest: PreviewPicture | null = null;
    let distance = this.span > 0 ? MAX_DISTANCE : Number.POSITIVE_INFINITY;
    for (const thumb of this.thumbs) {
      const own = Math.abs(thumb.seconds - seconds);
      if (own > distance || (nearest && own === distance)) continue;
      nearest = thumb;
      distance = own;
    }
    return nearest;
  }
}

/** One for each copy of a film or episode. */
export function previewKey(accountId: string, kind: string, itemId: string): string {
  return `${accountId}:${kind}:${itemId}`;
}

export function getPreviewStrip(itemKey: string): PreviewStripStore | null {
  return strips.get(aliases.get(itemKey) ?? itemKey) ?? null;
}

/** Lets a copy show the strip made from another one; its own key takes that back. */
export function aliasPreviewStrip(itemKey: string, stripKey: string): void {
  if (itemKey === stripKey) aliases.delete(itemKey);
  else aliases.set(itemKey, stripKey);
}

/** The build of this key failed: it isn't tried again while the application runs. */
export function hasPreviewFailed(stripKey: string): boolean {
  return failedKeys.has(stripKey);
}

/** Null when there is nothing to do, or nothing that can be done with this copy. */
export function startPreviewStrip(
  stripKey: string,
  url: string,
  resumeSecs = 0,
  onUnavailable?: () => void,
): PreviewStripHandle | null {
  if (!isMatroskaUrl(url) || strips.get(stripKey)?.complete || !canDecodeThumbnails()) return null;
  return new StripBuild(stripKey, url, resumeSecs, { onUnavailable });
}

/**
 * The order in which slots get their pictures: first a few over the whole film, then those around the resume point,
 * most of them ahead of it, then ever finer steps.
 */
export function previewFrameOrder(count: number, resume: ResumeWindow | null = null): number[] {
  const bits = Math.ceil(Math.log2(count));
  const coarseFirst = new Set<number>();
  for (let step = 0; step < 2 ** bits; step++) {
    let reversed = 0;
    for (let bit = 0; bit < bits; bit++) reversed = reversed * 2 + ((step >> bit) & 1);
    coarseFirst.add(Math.floor((reversed / 2 ** bits) * count));
  }
  const order = [...coarseFirst];
  if (!resume) return order;
  const { index, before, after } = resume;
  const weight = (slot: number) => (slot >= index ? slot - index : 3 * (index - slot));
  const near = order
    .filter((slot) => slot >= index - before && slot <= index + after)
    .sort((a, b) => weight(a) - weight(b) || b - a);
  return [...new Set([...order.slice(0, COARSE_FRAMES), ...near, ...order])];
}

class StripBuild implements PreviewStripHandle {
  active = true;
  private readonly cancellation = new AbortController();
  private readonly decoder = new ThumbnailDecoder();
  private readonly startedAt = performance.now();
  private readonly store: PreviewStripStore;
  private readonly cancelled: Promise<void>;
  private readonly ended: Promise<void>;

  constructor(
    private readonly key: string,
    private readonly url: string,
    private readonly resumeSecs: number,
    private readonly callbacks: { onUnavailable?: () => void },
  ) {
    this.store = strips.get(key) ?? new PreviewStripStore();
    const { signal } = this.cancellation;
    this.cancelled = new Promise((resolve) => signal.addEventListener('abort', () => resolve()));
    this.ended = this.run();
  }

  stop(): Promise<void> {
    this.cancellation.abort();
    return this.ended;
  }

  private async run(): Promise<void> {
    let isUnavailable = false;
    try {
      await this.build();
    } catch (error) {
      if (this.cancellation.signal.aborted) {
        this.report('Preview strip stopped', 'stopped', this.store.count);
      } else {
        isUnavailable = true;
        failedKeys.add(this.key);
        const reason = error instanceof Error ? error.message : error;
        log.info('Preview strip unavailable', 'event=preview.strip.unavailable', reason);
      }
    }
    this.decoder.dispose();
    this.active = false;
    if (isUnavailable) this.callbacks.onUnavailable?.();
  }

  private async build(): Promise<void> {
    const { store } = this;
    const { signal } = this.cancellation;
    const index = await queueMediaRead(
      () =>
        mkvKeyframeIndex(createRangeReader(this.url, { signal }), {
          signal,
          acceptCodec: (codecId) => codecId.toUpperCase() === H264,
        }),
      'background',
    );
    const span = index.lastCueSeconds;
    const frames = clamp(Math.ceil(span / PREVIEW_SPACING_S), 1, PREVIEW_MAX_FRAMES);
    store.span = span;
    keepStrip(this.key, store);
    log.info(
      'Preview strip started',
      'event=preview.strip.start',
      `source=${index.video.width}x${index.video.height}`,
      `frames=${frames}`,
      `have=${store.count}`,
      `indexMs=${Math.round(performance.now() - this.startedAt)}`,
    );
    let made = 0;
    for (const slot of previewFrameOrder(frames, resumeWindow(this.resumeSecs, span, frames))) {
      if (signal.aborted) return;
      if (store.doneTargets.has(slot)) continue;
      if (await this.addPicture(index, (span * (slot + 0.5)) / frames)) {
        made += 1;
        if (made === FIRST_PASS_FRAMES) this.report('Preview strip first pass', 'progress', made);
      }
      store.doneTargets.add(slot);
    }
    store.complete = true;
    this.report('Preview strip ready', 'ready', made);
  }

  /** False when the strip has that keyframe already. */
  private async addPicture(index: KeyframeIndex, seconds: number): Promise<boolean> {
    const { signal } = this.cancellation;
    const picture = await queueMediaRead(() => index.getFrame(seconds), 'background');
    if (this.store.has(picture.timestampSeconds)) return false;
    // Decoding must not slow down the viewer's steps. Who stops the build doesn't wait for their silence.
    await Promise.race([waitForInputIdle(KEY_SILENCE_MS), this.cancelled]);
    const { timestampSeconds, objectUrl } = await this.decoder.decode(picture, { signal });
    this.store.add({ seconds: timestampSeconds, url: objectUrl });
    return true;
  }

  private report(message: string, event: string, frames: number): void {
    log.info(message, `event=preview.strip.${event}`, `frames=${frames}`, elapsedSince(this.startedAt));
  }
}

function keepStrip(key: string, store: PreviewStripStore): void {
  strips.delete(key); // and so becomes the newest
  strips.set(key, store);
  for (const oldest of strips.keys()) {
    if (strips.size <= PREVIEW_STRIPS_KEPT) return;
    strips.delete(oldest);
  }
}

function resumeWindow(resumeSecs: number, span: number, frames: number): ResumeWindow | null {
  const slotSeconds = span / frames;
  if (!(resumeSecs > 0 && slotSeconds > 0)) return null;
  return {
    index: Math.min(frames - 1, Math.floor(resumeSecs / slotSeconds)),
    before: Math.ceil(PREVIEW_RESUME_BEFORE_S / slotSeconds),
    after: Math.ceil(PREVIEW_RESUME_AFTER_S / slotSeconds),
  };
}
