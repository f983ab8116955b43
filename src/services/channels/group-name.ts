/** What a provider's group name says: the region, the kind of channels, and whether they are events. */
import { normalizeChannelText } from './channel-name';

export interface GroupNameParts {
  /** Upper-case region prefix, or ''. */
  region: string;
  /** The rest in upper case, without quality words. */
  base: string;
  events: boolean;
}

/** The ways to write a region before a group name: "|DE| ", "DE | ", "[DE] ", "DE: " and "DE - ". */
const GROUP_PREFIX_PATTERNS = [
  /^\s*\|?\s*([A-Z0-9+]{2,6})\s*\|\s*/i,
  /^\s*[[(]\s*([A-Z0-9+]{2,6})\s*[\])]\s*/i,
  /^\s*([A-Z]{2,6})\s*:\s*/i,
  /^\s*([A-Z]{2})\s+-\s+/i,
];
const INVISIBLE = /[\ufe0e\ufe0f\u200b-\u200d\u2060\ufeff]/g;

const GROUP_QUALITY_TAGS = new Set(
  'HD FHD SD UHD 4K 8K RAW ULTRA VIP IP GOLD SUPER PREMIUM DOLBY AUDIO HEVC H265 H264 HDR LQ HQ SQ BACKUP'.split(
    ' ',
  ),
);
const EVENT_WORDS = new Set(['PPV', 'EVENT', 'EVENTS', 'EVENTOS', 'EVENEMENTS', 'ÉVÉNEMENTS']);

export function parseGroupName(group: string): GroupNameParts {
  const { region, rest } = splitRegion(group);
  const text = normalizeChannelText(rest.replace(INVISIBLE, '')).toUpperCase();
  const words = text
    .split(' ')
    .map(withoutQuality)
    .filter((word) => word !== '');
  return { region, base: words.join(' ') || text, events: words.some(isEventWord) };
}

export function isEventWord(word: string): boolean {
  return EVENT_WORDS.has(word);
}

/** A name that is nothing but a prefix has no region. */
function splitRegion(group: string): { region: string; rest: string } {
  for (const pattern of GROUP_PREFIX_PATTERNS) {
    const [prefix = '', region = ''] = pattern.exec(group) ?? [];
    if (prefix && prefix.length < group.length) {
      return { region: region.toUpperCase(), rest: group.slice(prefix.length) };
    }
  }
  return { region: '', rest: group };
}

/** What is left of a word such as "FHD/HEVC" or "SPORT/HD"; a word without quality parts stays as it is. */
function withoutQuality(word: string): string {
  const parts = word.split('/');
  const kept = parts.filter((part) => part !== '' && !isGroupQualityTag(part));
  return kept.length === parts.length ? word : kept.join('/');
}

function isGroupQualityTag(word: string): boolean {
  return GROUP_QUALITY_TAGS.has(word) || /^(?:[0-9]{3,4}P|[0-9]{2,3}FPS)$/.test(word);
}
