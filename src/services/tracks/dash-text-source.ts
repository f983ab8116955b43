/**
 * Where the text of a DASH subtitle track lies. A long recording or live stream lists thousands of segments,
 * so only a window around the position is worked out.
 */

import type { DashTextSegment, DashTextSource } from './manifest-tracks';
import { type AdaptationSet, childrenNamed, firstText, setAttribute } from './mpd-elements';

/** What addresses and times of a track's segments are counted from. Seconds, except for ticks. */
interface Track {
  base: string;
  periodStart: number;
  /** Length of the period when known, else 0. */
  available: number;
  isLive: boolean;
  /** Since the live stream became available; null for a recording or an unknown start. */
  elapsed: number | null;
  /** How far back a live stream can be read. */
  depth: number;
  /** The playback position, if there is one. */
  position: number | undefined;
}

interface Template {
  pattern: string;
  id: string;
  bandwidth: string;
  /** Ticks a second. */
  timescale: number;
  startNumber: number;
  /** Ticks, like `duration`. */
  timeOffset: number;
  duration: number;
}

/** A run of equal segments, in ticks. */
interface Run {
  time: number;
  duration: number;
  count: number;
}

const WEBVTT_TYPES = ['text/vtt', 'application/x-subtitle-vtt'];
const MAX_SEGMENTS = 200;
/** Subtitles that began a little before the position may still show. */
const LEAD_SECONDS = 4;
/** Live timelines may list segments that are just being made. */
const LIVE_MARGIN_SECONDS = 10;
const DEFAULT_DEPTH_SECONDS = 30;

export function dashTextSource(
  root: Element,
  period: Element,
  set: AdaptationSet,
  manifestUrl: string,
  position?: number,
  now = Date.now(),
): DashTextSource {
  if (!WEBVTT_TYPES.includes(setAttribute(set, 'mimeType').toLowerCase())) return { kind: 'native' };
  const chain = [period, set.element, ...set.representations.slice(0, 1)];
  const baseUrls = [root, ...chain].map((level) => firstText(level, 'BaseURL'));
  const base = baseUrls.reduce((address, part) => (part ? resolve(part, address) : address), manifestUrl);
  const periodStart = parseIsoDuration(period.getAttribute('start') ?? '');
  const total = parseIsoDuration(root.getAttribute('mediaPresentationDuration') ?? '');
  const isLive = root.getAttribute('type') === 'dynamic';
  const availableSince = Date.parse(root.getAttribute('availabilityStartTime') ?? '');
  const track: Track = {
    base,
    periodStart,
    available: parseIsoDuration(period.getAttribute('duration') ?? '') || Math.max(0, total - periodStart),
    isLive,
    elapsed: isLive && !Number.isNaN(availableSince) ? Math.max(0, (now - availableSince) / 1000) : null,
    depth: parseIsoDuration(root.getAttribute('timeShiftBufferDepth') ?? '') || DEFAULT_DEPTH_SECONDS,
    position,
  };

  const listed = segmentListSegments(chain, track);
  if (listed.length > 0) return { kind: 'webvtt', segments: listed };
  const template = readTemplate(chain, set.representations[0]);
  if (template) {
    const timeline = timelineOf(chain, 'SegmentTemplate');
    const timed = timeline ? timelineSegments(timeline, template, track) : [];
    return { kind: 'webvtt', segments: timed.length > 0 ? timed : numberedSegments(template, track) };
  }
  return baseUrls.some(Boolean) ? { kind: 'webvtt', url: base } : { kind: 'webvtt' };
}

/** Segments whose times the manifest lists, from a little before the position on. */
function timelineSegments(timeline: Element, template: Template, track: Track): DashTextSegment[] {
  const { timescale, timeOffset, startNumber } = template;
  const from =
    track.position === undefined
      ? Number.NEGATIVE_INFINITY
      : timeOffset + Math.max(0, track.position - track.periodStart - LEAD_SECONDS) * timescale;
  const segments: DashTextSegment[] = [];
  let number = startNumber;
  for (const { time, duration, count } of timelineRuns(timeline, timelineEnd(template, track))) {
    // Those that end before the window.
    const skipped = Math.max(0, Math.ceil((from - time) / duration) - 1);
    for (let index = skipped; index < count; index++) {
      const start = time + index * duration;
      if (segments.length === MAX_SEGMENTS) return segments;
      segments.push(segmentOf(template, track, number + index, start, duration));
    }
    number += count;
  }
  return segments;
}

/** Segments of one length, counted from the start. */
function numberedSegments(template: Template, track: Track): DashTextSegment[] {
  const { duration, timescale, startNumber, timeOffset } = template;
  const length = duration / timescale;
  if (!(length > 0)) return [];
  let first = 0;
  let count = 0;
  if (track.isLive) {
    if (track.elapsed === null) return [];
    first = Math.max(0, Math.floor((track.elapsed - track.depth - track.periodStart) / length));
    count = Math.ceil(track.depth / length) + 2;
  } else {
    const { position, periodStart, available } = track;
    if (position !== undefined) {
      first = Math.max(0, Math.floor((position - periodStart - LEAD_SECONDS) / length));
    }
    count = Math.max(0, Math.ceil(available / length) - first);
  }
  return Array.from({ length: Math.min(MAX_SEGMENTS, count) }, (_, offset) => {
    const index = first + offset;
    return segmentOf(template, track, startNumber + index, timeOffset + index * duration, duration);
  });
}

/** Segments that the manifest names one by one. */
function segmentListSegments(chain: Element[], track: Track): DashTextSegment[] {
  const lists = chain.flatMap((level) => childrenNamed(level, 'SegmentList'));
  const deepest = lists.at(-1);
  if (!deepest) return [];
  const read = (name: string, fallback: number): number => deepestNumber(lists, name, fallback);
  const timescale = read('timescale', 1);
  const timeOffset = read('presentationTimeOffset', 0);
  const duration = read('duration', 0);
  const entries = childrenNamed(deepest, 'SegmentURL');
  const timeline = timelineOf(chain, 'SegmentList');
  const times = timeline ? listedTimes(timeline, entries.length) : [];
  return entries.flatMap((entry, index) => {
    const media = entry.getAttribute('media');
    if (!media) return [];
    const range = entry.getAttribute('mediaRange');
    const { time, duration: length } = times[index] ?? { time: index * duration, duration };
    return {
      url: resolve(media, track.base),
      start: track.periodStart + (time - timeOffset) / timescale,
      duration: length / timescale,
      ...(range ? { range } : {}),
    };
  });
}

/** Fills an address pattern such as "seg-$Number%05d$.vtt". */
export function expandSegmentTemplate(
  pattern: string,
  id: string,
  bandwidth: string,
  number: number,
  time: number,
): string {
  const values: Record<string, string> = {
    RepresentationID: id,
    Bandwidth: bandwidth,
    Number: String(number),
    Time: String(time),
  };
  return pattern.replace(
    /\$\$|\$(RepresentationID|Bandwidth|Number|Time)(?:%0(\d+)d)?\$/g,
    (_all, name?: string, width?: string) => (name ? values[name]!.padStart(Number(width ?? 0), '0') : '$'),
  );
}

/** Seconds of "PT1H30M"; 0 for anything with years, months or weeks. */
export function parseIsoDuration(text: string): number {
  const number = String.raw`(\d+(?:\.\d+)?)`;
  const parts = new RegExp(`^P(?:${number}D)?(?:T(?:${number}H)?(?:${number}M)?(?:${number}S)?)?$`).exec(
    text,
  );
  if (!parts) return 0;
  const [days = 0, hours = 0, minutes = 0, seconds = 0] = parts.slice(1).map((part) => Number(part ?? 0));
  return days * 86400 + hours * 3600 + minutes * 60 + seconds;
}

function readTemplate(chain: Element[], representation: Element | undefined): Template | null {
  const templates = chain.flatMap((level) => childrenNamed(level, 'SegmentTemplate'));
  const pattern = templates.findLast((template) => template.getAttribute('media'))?.getAttribute('media');
  if (!pattern) return null;
  return {
    pattern,
    id: representation?.getAttribute('id') ?? '',
    bandwidth: representation?.getAttribute('bandwidth') ?? '',
    timescale: deepestNumber(templates, 'timescale', 1),
    startNumber: deepestNumber(templates, 'startNumber', 1),
    timeOffset: deepestNumber(templates, 'presentationTimeOffset', 0),
    duration: deepestNumber(templates, 'duration', 0),
  };
}

/** The deepest level that gives the attribute wins. */
function deepestNumber(elements: Element[], name: string, fallback: number): number {
  const text = elements.findLast((element) => element.getAttribute(name))?.getAttribute(name);
  const value = Number(text ?? Number.NaN);
  return Number.isFinite(value) ? value : fallback;
}

function timelineOf(chain: Element[], holder: 'SegmentTemplate' | 'SegmentList'): Element | undefined {
  return chain
    .flatMap((level) => childrenNamed(level, holder))
    .flatMap((element) => childrenNamed(element, 'SegmentTimeline'))
    .at(-1);
}

/** Where an open-ended timeline stops, in ticks; null when nobody knows. */
function timelineEnd({ timeOffset, timescale }: Template, track: Track): number | null {
  if (track.elapsed !== null) {
    const seconds = Math.max(0, track.elapsed - track.periodStart + LIVE_MARGIN_SECONDS);
    return timeOffset + seconds * timescale;
  }
  return !track.isLive && track.available > 0 ? timeOffset + track.available * timescale : null;
}

function* timelineRuns(timeline: Element, end: number | null): Generator<Run> {
  const entries = childrenNamed(timeline, 'S');
  let time = 0;
  for (const [index, entry] of entries.entries()) {
    time = integer(entry, 't') ?? time;
    const duration = integer(entry, 'd') ?? 0;
    if (duration <= 0) continue;
    let repeats = integer(entry, 'r') ?? 0;
    if (repeats < 0) {
      const next = entries[index + 1];
      const until = (next && integer(next, 't')) ?? (next ? null : end);
      repeats = until === null ? 0 : Math.max(0, Math.ceil((until - time) / duration) - 1);
    }
    yield { time, duration, count: repeats + 1 };
    time += duration * (repeats + 1);
  }
}

/** The times of as many segments as a list names; an open end fills the rest. */
function listedTimes(timeline: Element, count: number): { time: number; duration: number }[] {
  const times: { time: number; duration: number }[] = [];
  for (const run of timelineRuns(timeline, Number.POSITIVE_INFINITY)) {
    for (let index = 0; index < run.count && times.length < count; index++) {
      times.push({ time: run.time + index * run.duration, duration: run.duration });
    }
    if (times.length >= count) break;
  }
  return times;
}

function segmentOf(
  { pattern, id, bandwidth, timeOffset, timescale }: Template,
  { base, periodStart }: Track,
  number: number,
  time: number,
  duration: number,
): DashTextSegment {
  return {
    url: resolve(expandSegmentTemplate(pattern, id, bandwidth, number, time), base),
    start: periodStart + (time - timeOffset) / timescale,
    duration: duration / timescale,
  };
}

function integer(element: Element, name: string): number | null {
  const value = Number.parseInt(element.getAttribute(name) ?? '', 10);
  return Number.isNaN(value) ? null : value;
}

function resolve(address: string, base: string): string {
  return URL.parse(address, base || undefined)?.href ?? address;
}
