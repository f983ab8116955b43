/** The addresses under which an Xtream archive may answer, and the start time they carry. */
import { MINUTE } from '../../config/durations';
import {
  normalizeXtreamBaseUrl,
  type XtreamCredentials,
  xtreamCredentialQuery,
  xtreamTimeshiftTemplate,
} from './xtream-urls';

export type TimeshiftKind = 'path-ts' | 'path-hls' | 'path-bare' | 'legacy-ts' | 'legacy-hls' | 'legacy-bare';

export interface TimeshiftCandidate {
  kind: TimeshiftKind;
  /** Template with the places "{start}" and "{duration}". */
  url: string;
}

/** Six forms, the likeliest first; the player moves on when one fails. */
export function timeshiftUrlCandidates(
  credentials: XtreamCredentials,
  streamId: string,
  preferredOutput: string = 'ts',
): TimeshiftCandidate[] {
  const ts = { word: 'ts', extension: 'ts' } as const;
  const hls = { word: 'hls', extension: 'm3u8' } as const;
  const [first, other] = preferredOutput === 'm3u8' ? [hls, ts] : [ts, hls];

  const path = xtreamTimeshiftTemplate(credentials, streamId, '').slice(0, -1);
  const script = `${normalizeXtreamBaseUrl(credentials.baseUrl)}/streaming/timeshift.php`;
  const query = `${xtreamCredentialQuery(credentials)}&stream=${encodeURIComponent(streamId)}`;
  const legacy = `${script}?${query}&start={start}&duration={duration}`;
  return [
    { kind: `path-${first.word}`, url: `${path}.${first.extension}` },
    { kind: 'path-bare', url: path },
    { kind: `path-${other.word}`, url: `${path}.${other.extension}` },
    { kind: `legacy-${first.word}`, url: `${legacy}&extension=${first.extension}` },
    { kind: 'legacy-bare', url: legacy },
    { kind: `legacy-${other.word}`, url: `${legacy}&extension=${other.extension}` },
  ];
}

/**
 * A programme's start as "2024-03-05:08-07", in the provider's time: its zone when it names a known one,
 * else UTC moved by its clock's offset.
 */
export function formatCatchupStart(startSeconds: number, timeZone = '', offsetMinutes?: number): string {
  const start = startSeconds * 1000;
  return (timeZone && startInZone(start, timeZone)) || startInUtc(start + (offsetMinutes ?? 0) * MINUTE);
}

function startInZone(time: number, timeZone: string): string {
  try {
    const format = new Intl.DateTimeFormat('en-US', {
      timeZone,
      hour12: false,
      year: 'numeric',
      month: '2-digit',
      day: '2-digit',
      hour: '2-digit',
      minute: '2-digit',
    });
    const parts = new Map(format.formatToParts(time).map((part) => [part.type, part.value]));
    const [year, month, day, minute] = (['year', 'month', 'day', 'minute'] as const).map((p) => parts.get(p));
    const hour = parts.get('hour') === '24' ? '00' : parts.get('hour');
    return year && month && day && hour && minute ? `${year}-${month}-${day}:${hour}-${minute}` : '';
  } catch {
    return ''; // no such zone
  }
}

function startInUtc(time: number): string {
  const [date = '', clock = ''] = new Date(time).toISOString().split('T');
  return `${date}:${clock.slice(0, 5).replace(':', '-')}`;
}
