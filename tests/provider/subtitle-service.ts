/**
 * The service that finds subtitles online (`/api/v1`), with its quota. It takes any key but an empty one. For every
 * film it has seven German and three English files, one of them made for television's speed.
 */

import type { IncomingHttpHeaders } from 'node:http';
import type { Reply } from './reply.ts';
import { foundSubtitle } from './subtitles.ts';

/**
 * A file takes its release by its position within its language, so this list must be at least as
 * long as the largest count. `search` reads speed and hearing-impaired marks from these names.
 */
const RELEASES = ['BluRay.1080p', 'WEB-DL.720p', 'HDCAM', 'DVDRip.PAL', 'WEBRip', 'BRRip', 'HDTV'];
const COUNTS = { de: 7, en: 3, fr: 2 } as const;
type Language = keyof typeof COUNTS;

/**
 * Each language has its own hundred: German 7000 to 7006, English 7100 to 7102, French 7200 and
 * 7201.
 */
const FILES = Object.entries(COUNTS).flatMap(([language, count], group) =>
  Array.from({ length: count }, (_, index) => ({
    id: 7000 + group * 100 + index,
    language: language as Language,
    release: RELEASES[index]!,
  })),
);

/**
 * The quota lives in the instance, and only downloads use it up.
 */
export class SubtitleService {
  /** Downloads left today. */
  private remaining = 100;

  /** Undefined for what is none of its business. */
  answer(
    method: string,
    { origin, pathname, searchParams }: URL,
    body: unknown,
    headers: IncomingHttpHeaders,
  ): Reply | undefined {
    // Checked before the key, so a link handed out by a download works without that header.
    const [, found] = /^\/api\/v1\/files\/(\d+)\.srt$/.exec(pathname) ?? [];
    if (found) {
      const file = FILES.find(({ id }) => id === Number(found));
      // French files carry the English text. An unknown number gives undefined.
      return file && { body: foundSubtitle(file.language === 'de' ? 'de' : 'en', file.release) };
    }
    if (!pathname.startsWith('/api/v1/')) return undefined;
    if (!headers['api-key']) return { ...json({ message: 'You cannot consume this service' }), status: 403 };
    if (pathname === '/api/v1/subtitles') return json(search(searchParams));
    if (pathname !== '/api/v1/download' || method !== 'POST') return undefined;
    // With nothing left, the answer has no link. The hundredth download still gets one, with
    // `remaining` 0.
    if (this.remaining <= 0) return json({ remaining: 0, reset_time_utc: '2030-01-01T00:00:00Z' });
    this.remaining -= 1;
    const { file_id } = body as { file_id: number };
    return json({ link: `${origin}/api/v1/files/${file_id}.srt`, remaining: this.remaining });
  }
}

function search(query: URLSearchParams): unknown {
  // No `languages` means all of them.
  const languages = query.get('languages')?.split(',');
  const nothing = query.get('query') === 'nothing';
  // `index` counts after filtering, so each result list starts at 48,210 downloads and falls by
  // 3127: 48,210, 45,083 and so on.
  const data = FILES.filter(({ language }) => !nothing && (!languages || languages.includes(language))).map(
    ({ id, language, release }, index) => ({
      id: String(id),
      type: 'subtitle',
      attributes: {
        language,
        release: `The.Film.${release}`,
        download_count: 48_210 - index * 3127,
        hearing_impaired: release === 'WEB-DL.720p',
        fps: release.includes('PAL') ? 25 : 23.976,
        files: [{ file_id: id, file_name: `The.Film.${release}.srt` }],
      },
    }),
  );
  return { total_count: data.length, data };
}

function json(value: unknown): Reply {
  return { type: 'application/json', body: JSON.stringify(value) };
}
