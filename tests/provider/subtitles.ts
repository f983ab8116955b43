/** Subtitles for the sample films, as files of every sort, and for a live channel, as segments. */

import { FILM_SECONDS } from './library.ts';
import { SEGMENT_SECONDS, segmentTime } from './live-media.ts';

export const LIVE_LANGUAGES = { en: 'English', de: 'Deutsch' } as const;
export type LiveLanguage = keyof typeof LIVE_LANGUAGES;

/** Every four seconds comes one line, which shows for three. */
const LINE_EVERY = 4;
const LINE_LENGTH = 3;
const LINES = {
  en: [
    'The tide comes back at four.',
    'You said that\nthe last time, too.',
    'Then wait here, and <i>listen</i>.',
    'Do you hear the harbour bell?',
  ],
  de: [
    'Um vier kommt die Flut zurück.',
    'Das hast du\nletztes Mal auch gesagt.',
    'Dann warte hier und <i>hör zu</i>.',
    'Hörst du die Hafenglocke?',
  ],
};

const ASS_HEADER = `[Script Info]
ScriptType: v4.00+
PlayResX: 1280
PlayResY: 720
WrapStyle: 0

[V4+ Styles]
Format: Name, Fontname, Fontsize, PrimaryColour, SecondaryColour, OutlineColour, BackColour, Bold, Italic, Underline, StrikeOut, ScaleX, ScaleY, Spacing, Angle, BorderStyle, Outline, Shadow, Alignment, MarginL, MarginR, MarginV, Encoding
Style: Speech,Liberation Sans,52,&H00FFFFFF,&H000000FF,&H00202020,&H80000000,0,0,0,0,100,100,0,0,1,3,1,2,60,60,44,1
Style: Sign,Liberation Sans,44,&H0000D7FF,&H000000FF,&H00101060,&H80000000,-1,0,0,0,100,100,2,0,1,3,0,8,60,60,40,1

[Events]
Format: Layer, Start, End, Style, Name, MarginL, MarginR, MarginV, Effect, Text
`;

/** The German file is as Windows programs write it: a byte-order mark, and both characters at a line's end. */
const FILES: Readonly<Record<string, () => string>> = {
  'english.srt': () => srtFile(LINES.en),
  'german.srt': () => `\uFEFF${srtFile(LINES.de).replaceAll('\n', '\r\n')}`,
  'signs.ass': () => assFile(LINES.en),
  'signs-japanese.ass': () => assFile(['四時に潮が戻ってくる。', '前もそう言ったね。']),
  'damaged.srt': () => '<html><body>Too many connections</body></html>',
};

export function subtitleFile(name: string): string | undefined {
  return FILES[name]?.();
}

/** A file of the online service: its first line names the release that it was made for. */
export function foundSubtitle(language: keyof typeof LINES, release: string): string {
  return srtFile([`[${release}]`, ...LINES[language]]);
}

export function liveSubtitleSegment(language: LiveLanguage, number: number): string {
  const clock = (number * SEGMENT_SECONDS * 90_000) % 2 ** 33;
  const at = segmentTime(number).toISOString().slice(11, 19);
  const text =
    language === 'en' ? `It is ${at}\n<c.cyan>at the</c> <c.red>harbour</c>.` : `Am Hafen ist es ${at} Uhr.`;
  return `WEBVTT
X-TIMESTAMP-MAP=LOCAL:00:00:00.000,MPEGTS:${clock}

00:00:00.000 --> 00:00:0${SEGMENT_SECONDS - 1}.900
${text}
`;
}

function srtFile(lines: readonly string[]): string {
  const cues = Array.from({ length: FILM_SECONDS / LINE_EVERY }, (_, index) => {
    const start = index * LINE_EVERY;
    const text = lines[index % lines.length];
    return `${index + 1}\n${clock(start)},000 --> ${clock(start + LINE_LENGTH)},000\n${text}\n`;
  });
  return cues.join('\n');
}

/** Speech below, and a sign above it at the same time. */
function assFile(lines: readonly string[]): string {
  const events = Array.from({ length: FILM_SECONDS / LINE_EVERY }, (_, index) => {
    const start = index * LINE_EVERY;
    const times = `${clock(start).slice(1)}.00,${clock(start + LINE_LENGTH)}.00`;
    const text = lines[index % lines.length]!.replaceAll('\n', '\\N').replace(/<\/?i>/g, '');
    return [
      `Dialogue: 0,${times},Speech,,0,0,0,,${text}`,
      `Dialogue: 1,${times},Sign,,0,0,0,,{\\pos(960,150)\\frz8}ALDER BAY`,
    ].join('\n');
  });
  return `${ASS_HEADER}${events.join('\n')}\n`;
}

function clock(seconds: number): string {
  return new Date(seconds * 1000).toISOString().slice(11, 19);
}
