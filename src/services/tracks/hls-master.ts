/**
 * Reads the tracks and variants out of an HLS master playlist, for televisions that play HLS themselves and
 * tell little about it.
 */

import type { ManifestAudio, ManifestCaption, ManifestSubtitle, VariantFacts } from './manifest-tracks';
import { codecKind } from './stream-labels';

const MEDIA = '#EXT-X-MEDIA:';
const VARIANT = '#EXT-X-STREAM-INF:';
/**
 * The slash in "16/JOC" counts as a word boundary, so this matches there.
 */
const ATMOS = /\bJOC\b/i;

export function hlsAudioRenditions(master: string): ManifestAudio[] {
  const renditions = mediaLines(master, 'AUDIO').map((line) => ({
    name: strictAttribute(line, 'NAME'),
    lang: strictAttribute(line, 'LANGUAGE'),
    isDefault: isYes(line, 'DEFAULT'),
  }));
  // The same language is often listed once per quality group. Those entries become one, and the
  // default mark of the first is kept.
  return unique(renditions, ({ name, lang }) => [name, lang]);
}

export function hlsSubtitleRenditions(master: string): ManifestSubtitle[] {
  const renditions = mediaLines(master, 'SUBTITLES').map((line) => {
    const uri = attribute(line, 'URI');
    return {
      name: attribute(line, 'NAME'),
      lang: attribute(line, 'LANGUAGE'),
      ...(uri ? { uri } : {}),
      isDefault: isYes(line, 'DEFAULT'),
      isForced: isYes(line, 'FORCED'),
    };
  });
  // A later rendition of the same name and language is dropped together with its playlist address.
  return unique(renditions, ({ name, lang }) => [name, lang]);
}

export function hlsClosedCaptionRenditions(master: string): ManifestCaption[] {
  const renditions = mediaLines(master, 'CLOSED-CAPTIONS').map((line) => ({
    name: attribute(line, 'NAME'),
    lang: attribute(line, 'LANGUAGE'),
    instreamId: attribute(line, 'INSTREAM-ID'),
    isDefault: isYes(line, 'DEFAULT'),
  }));
  // The channel is part of the key, so CC1 and CC2 stay apart even when their names and languages
  // are equal.
  return unique(renditions, ({ name, lang, instreamId }) => [name, lang, instreamId]);
}

export function hlsVariantFacts(master: string): VariantFacts[] {
  const lines = master.split(/\r?\n/);
  // Collected before the variants are read, because a variant only names its audio group and the
  // channels stand on the media lines. One JOC rendition is enough to mark its group.
  const atmosGroups = new Set(
    lines
      .filter((line) => line.startsWith(MEDIA) && /TYPE=AUDIO(?:,|$)/i.test(line))
      .filter((line) => ATMOS.test(quoted(line, 'CHANNELS')))
      .map((line) => quoted(line, 'GROUP-ID')),
  );
  return lines
    .filter((line) => line.startsWith(VARIANT))
    .map((line) => {
      const [, width = 0, height = 0] = /RESOLUTION=(\d+)x(\d+)/i.exec(line) ?? [];
      // Audio and video codecs share one list in no fixed order, as in "ec-3, hvc1.2.4.L153", so
      // each is picked by its kind and not by its place.
      const codecs = quoted(line, 'CODECS')
        .split(',')
        .map((codec) => codec.trim());
      const group = quoted(line, 'AUDIO');
      return {
        width: Number(width),
        height: Number(height),
        videoCodec: codecs.find((codec) => codecKind(codec) === 'video') ?? '',
        audioCodec: codecs.find((codec) => codecKind(codec) === 'audio') ?? '',
        atmos: ATMOS.test(quoted(line, 'CHANNELS')) || (group !== '' && atmosGroups.has(group)),
        videoRange: /VIDEO-RANGE=([a-z]+)/i.exec(line)?.[1] ?? '',
        frameRate: Number(/FRAME-RATE=([\d.]+)/i.exec(line)?.[1] ?? 0),
      };
    });
}

/** The first variant's playlist, as written in the master. */
export function firstVariantUri(master: string): string | null {
  const lines = master.split(/\r?\n/);
  const variant = lines.findIndex((line) => line.startsWith(VARIANT));
  // A playlist without variants, such as one that lists media segments directly, ends here.
  if (variant < 0) return null;
  // Tags, comments and blank lines may stand between a variant and its address.
  const uri = lines.slice(variant + 1).find((line) => line.trim() !== '' && !line.trim().startsWith('#'));
  return uri?.trim() ?? null;
}

function mediaLines(master: string, type: string): string[] {
  // The comma or line end makes the type match as a whole and not as the start of a longer one.
  const ofType = new RegExp(`TYPE=${type}(?:,|$)`);
  return master.split(/\r?\n/).filter((line) => line.startsWith(MEDIA) && ofType.test(line));
}

/** A quoted attribute; some providers put a space after each comma. */
function attribute(line: string, name: string): string {
  return new RegExp(`[:,]\\s*${name}="([^"]*)"`).exec(line)?.[1] ?? '';
}

/**
 * Unlike `attribute`, this finds nothing when a space follows the comma, so the value is then
 * empty.
 */
function strictAttribute(line: string, name: string): string {
  return new RegExp(`[:,]${name}="([^"]*)"`).exec(line)?.[1] ?? '';
}

/** A quoted attribute of a variant line, in any letter case. */
function quoted(line: string, name: string): string {
  // The character before the name may be neither a letter nor a hyphen. Otherwise CODECS would
  // also match inside SUPPLEMENTAL-CODECS.
  return new RegExp(`(?:^|[^A-Z-])${name}="([^"]*)"`, 'i').exec(line)?.[1] ?? '';
}

/**
 * Takes no space before the name: ", DEFAULT=YES" counts as no.
 */
function isYes(line: string, name: string): boolean {
  return new RegExp(`[:,]${name}=YES(?:,|$)`).test(line);
}

/** The first of those that agree in what names them. */
function unique<T>(renditions: T[], names: (rendition: T) => string[]): T[] {
  const seen = new Set<string>();
  return renditions.filter((rendition) => {
    // JSON keeps the borders between the names, so ["a,b", "c"] and ["a", "b,c"] remain different
    // keys.
    const key = JSON.stringify(names(rendition));
    // `add` returns the set, which is truthy, so a new key is remembered and its rendition kept in
    // one step.
    return !seen.has(key) && seen.add(key);
  });
}
