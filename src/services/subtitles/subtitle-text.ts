/** Reads subtitle files: WebVTT, and SRT, which is turned into WebVTT first. Times in seconds. */

export interface SubtitleCue {
  start: number;
  end: number;
  /** May hold markup, such as italics. */
  text: string;
  /** Absent when the file sets nothing. */
  settings?: CueSettings;
}

/** Where a cue stands, as far as the file says. */
export interface CueSettings {
  vertical?: 'rl' | 'lr';
  line?: number;
  /** `line` counts lines; otherwise it is a percentage. */
  snapToLines?: boolean;
  lineAlign?: 'start' | 'center' | 'end';
  position?: number;
  positionAlign?: 'line-left' | 'center' | 'line-right';
  size?: number;
  align?: 'start' | 'center' | 'end' | 'left' | 'right';
}

export interface ParsedWebVtt {
  /** The local time that the text ties to its stream's clock; 0 when it doesn't. */
  mapLocal: number;
  cues: SubtitleCue[];
}

export type SubtitleFileFormat = 'srt' | 'vtt' | 'ass' | 'ssa';

const BLANKS = /\s+/;
const LINE_BREAK = /\r?\n/;
const TIMESTAMP = /^(?:(\d+):)?([0-5]\d):([0-5]\d\.\d{3})$/;
/** Digits of the hours, the sign before the fraction of a second, and its digits. */
const TIME_FORMS = { srt: [2, ',', 3], vtt: [2, '.', 3], ass: [1, '.', 2] } as const;
/** Blocks that hold no cue. */
const NOT_A_CUE = /^(?:(?:WEBVTT|NOTE)(?:[ \t]|$)|(?:STYLE|REGION)$)/;

export function subtitleFormatOf(fileName: string): SubtitleFileFormat {
  const [name = ''] = fileName.split(/[?#]/, 1);
  const extension = /\.([a-z\d]+)$/i.exec(name)?.[1]?.toLowerCase();
  return extension === 'vtt' || extension === 'ass' || extension === 'ssa' ? extension : 'srt';
}

/** Such files bring their own styles and places. */
export function isAssFormat(format: string): boolean {
  return format === 'ass' || format === 'ssa';
}

export function isAssSubtitleUrl(url: string): boolean {
  return isAssFormat(subtitleFormatOf(url));
}

/** The cues of a WebVTT or SRT file. */
export function parseSubtitleText(text: string): SubtitleCue[] {
  return parseWebVtt(/^\uFEFF?WEBVTT/.test(text) ? text : srtToVtt(text)).cues;
}

export function srtToVtt(text: string): string {
  const lines = text.replace(/^\uFEFF/, '').split(LINE_BREAK);
  const converted = lines.map((line) =>
    // Some files have styles of another format in their texts, such as "{\an8}", and "<3" begins no markup.
    line.includes('-->')
      ? line.replaceAll(',', '.')
      : line.replace(/\{\\[^{}]*\}/g, '').replace(/<(?![a-z/])/gi, '&lt;'),
  );
  return `WEBVTT\n\n${converted.join('\n')}`;
}

export function parseWebVtt(text: string): ParsedWebVtt {
  const parsed: ParsedWebVtt = { mapLocal: 0, cues: [] };
  let block: string[] = [];
  for (const line of [...text.split(LINE_BREAK), '']) {
    if (line.trim()) {
      const local = /^X-TIMESTAMP-MAP.*?LOCAL:([\d:.]+)/.exec(line)?.[1];
      const seconds = parseVttTimestamp(local ?? '');
      if (Number.isFinite(seconds)) parsed.mapLocal = seconds;
      block.push(line);
    } else if (block.length > 0) {
      const cue = readCue(block);
      if (cue) parsed.cues.push(cue);
      block = [];
    }
  }
  return parsed;
}

/** Seconds, or NaN. */
export function parseVttTimestamp(text: string): number {
  const [, hours = '0', minutes, seconds] = TIMESTAMP.exec(text.trim()) ?? [];
  return Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds);
}

/** As files of that format write it: "01:02:03,450", "01:02:03.450", "1:02:03.45". */
export function formatCueTime(seconds: number, format: keyof typeof TIME_FORMS): string {
  const [hourDigits, point, fractionDigits] = TIME_FORMS[format];
  const whole = Math.floor(Math.max(0, seconds));
  const unit = 10 ** fractionDigits;
  const fraction = Math.min(unit - 1, Math.round((Math.max(0, seconds) - whole) * unit));
  const pad = (value: number, digits: number) => String(value).padStart(digits, '0');
  const clock = [pad(Math.floor(whole / 3600), hourDigits), pad(Math.floor(whole / 60) % 60, 2)];
  return `${clock.join(':')}:${pad(whole % 60, 2)}${point}${pad(fraction, fractionDigits)}`;
}

/** Undefined when nothing was understood. */
export function parseCueSettings(tokens: readonly string[]): CueSettings | undefined {
  const settings: CueSettings = {};
  for (const token of tokens) {
    const colon = token.indexOf(':');
    const value = token.slice(colon + 1);
    const [first = '', alignment] = value.split(',', 2);
    const percentage = first.endsWith('%') ? finite(first.slice(0, -1)) : undefined;
    switch (token.slice(0, Math.max(0, colon))) {
      case 'vertical':
        settings.vertical = oneOf(value, ['rl', 'lr']);
        break;
      case 'line':
        settings.line = percentage ?? finite(first);
        if (settings.line !== undefined) settings.snapToLines = percentage === undefined;
        settings.lineAlign = oneOf(alignment, ['start', 'center', 'end']);
        break;
      case 'position':
        settings.position = percentage;
        settings.positionAlign = oneOf(alignment, ['line-left', 'center', 'line-right']);
        break;
      case 'size':
        settings.size = percentage;
        break;
      case 'align':
        settings.align = oneOf(value, ['start', 'center', 'end', 'left', 'right']);
        break;
    }
  }
  const understood = Object.entries(settings).filter(([, value]) => value !== undefined);
  return understood.length > 0 ? Object.fromEntries(understood) : undefined;
}

function readCue(block: readonly string[]): SubtitleCue | null {
  if (NOT_A_CUE.test(block[0]!.trim())) return null;
  const timing = block[0]!.includes('-->') ? 0 : 1; // an identifier may stand first
  const [before, ...rest] = (block[timing] ?? '').split('-->');
  const [endText = '', ...tokens] = rest.join('-->').trim().split(BLANKS);
  const start = parseVttTimestamp(before!.trim().split(BLANKS).at(-1)!);
  const end = parseVttTimestamp(endText);
  if (!(end > start)) return null;
  const text = block
    .slice(timing + 1)
    .join('\n')
    .trim();
  const settings = parseCueSettings(tokens);
  return { start, end, text, ...(settings && { settings }) };
}

function finite(text: string): number | undefined {
  const value = text.trim() ? Number(text) : Number.NaN;
  return Number.isFinite(value) ? value : undefined;
}

function oneOf<T extends string>(value: string | undefined, known: readonly T[]): T | undefined {
  return known.find((candidate) => candidate === value);
}
