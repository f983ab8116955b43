/** Names of tracks, and the short labels that describe a picture and its sound. */

import { currentLocale, translate } from '../../i18n/translate';
import { languageName, localizedLanguageName } from '../languages/language-names';
import type { ManifestCaption, VariantFacts } from './manifest-tracks';
import { CLOSED_CAPTIONS, type TrackOption } from './track-options';

export type CodecKind = 'video' | 'audio';

export interface ResolutionTier {
  label: '4K' | '1080p' | '720p' | 'SD';
  tier: 'uhd' | 'fhd' | 'hd' | 'sd';
}

/** A row of the player menu's track lists. */
export interface LabelledTrack {
  index: number;
  label: string;
  lang: string;
  active: boolean;
}

/** By the first dotted part of a codec string. */
const CODEC_NAMES = new Map<string, { kind: CodecKind; name: string }>(
  Object.entries({
    'avc1 avc3': { kind: 'video', name: 'H.264' },
    'hvc1 hev1 hevc': { kind: 'video', name: 'HEVC' },
    'dvh1 dvhe dvav dva1 dav1 dvc1': { kind: 'video', name: 'Dolby Vision' },
    'vvc1 vvi1': { kind: 'video', name: 'VVC' },
    'vp09 vp9': { kind: 'video', name: 'VP9' },
    'vp08 vp8': { kind: 'video', name: 'VP8' },
    av01: { kind: 'video', name: 'AV1' },
    mp4v: { kind: 'video', name: 'MPEG-4' },
    mp4a: { kind: 'audio', name: 'AAC' },
    'ac-3': { kind: 'audio', name: 'Dolby Digital' },
    'ec-3': { kind: 'audio', name: 'Dolby Digital+' },
    'ac-4': { kind: 'audio', name: 'Dolby AC-4' },
    mlpa: { kind: 'audio', name: 'Dolby TrueHD' },
    opus: { kind: 'audio', name: 'Opus' },
    mp3: { kind: 'audio', name: 'MP3' },
    flac: { kind: 'audio', name: 'FLAC' },
    'dtsc dtse': { kind: 'audio', name: 'DTS' },
  } as const).flatMap(([codes, entry]) => codes.split(' ').map((code) => [code, entry] as const)),
);

const TIERS: { minWidth: number; minHeight: number; tier: ResolutionTier }[] = [
  { minWidth: 3000, minHeight: 2160, tier: { label: '4K', tier: 'uhd' } },
  { minWidth: 1800, minHeight: 1080, tier: { label: '1080p', tier: 'fhd' } },
  { minWidth: 1100, minHeight: 720, tier: { label: '720p', tier: 'hd' } },
  { minWidth: 1, minHeight: 1, tier: { label: 'SD', tier: 'sd' } },
];

/** The first part of a codec string, which tells the codec: "avc1" of "avc1.640028". */
export function codecCode(codec: string): string {
  return codec.split('.', 1)[0]!.trim().toLowerCase();
}

export function codecKind(codec: string): CodecKind | null {
  return CODEC_NAMES.get(codecCode(codec))?.kind ?? null;
}

/** Such as "HEVC" for "hvc1.2.4.L153.B0"; empty for an unknown codec. */
export function codecDisplayName(codec: string): string {
  return CODEC_NAMES.get(codecCode(codec))?.name ?? '';
}

/** The width decides, since wide pictures are cropped in height; null without a size. */
export function resolutionTier(width: number, height: number): ResolutionTier | null {
  const found = TIERS.find(({ minWidth, minHeight }) =>
    width > 0 ? width >= minWidth : height >= minHeight,
  );
  return found?.tier ?? null;
}

export function videoRangeLabel(range: string): string {
  const name = range.trim().toUpperCase();
  if (name === 'PQ') return 'HDR';
  return name === 'HLG' ? 'HLG' : '';
}

/** The range of a transfer characteristics number (ITU-T H.273). */
export function transferToVideoRange(transfer: number): string {
  if (transfer === 16) return 'PQ';
  return transfer === 18 ? 'HLG' : '';
}

export function frameRateLabel(rate: number): string {
  return rate > 0 ? String(Math.round(rate)) : '';
}

/** The variant that plays, told by its picture size. */
export function findVariantBySize(
  variants: readonly VariantFacts[],
  width: number,
  height: number,
): VariantFacts | undefined {
  if (!width || !height) return undefined;
  return variants.find((variant) => variant.width === width && variant.height === height);
}

export function audioTrackLabel(option: TrackOption): string {
  return (
    option.name || nameOf(option.lang) || translate('player.audioFallback', { number: option.index + 1 })
  );
}

export function subtitleTrackName(option: TrackOption): string {
  return (
    option.name || nameOf(option.lang) || translate('player.subtitleFallback', { number: option.index + 1 })
  );
}

/** The track's label; one that only names its language is shown in the viewer's own language. */
export function trackLabel({ label, lang }: Pick<LabelledTrack, 'label' | 'lang'>): string {
  const namesLanguage = lang !== '' && (label === lang || label === languageName(lang));
  return namesLanguage ? localizedLanguageName(lang, currentLocale()) : label;
}

/** The chosen audio track and, with a choice, how many there are: "English (3)". */
export function audioTracksSummary(tracks: readonly LabelledTrack[]): string {
  const shown = tracks.find((track) => track.active) ?? tracks[0];
  if (!shown) return '';
  return withCount(trackLabel(shown) || translate('player.audioTrack'), tracks.length);
}

/** The same for subtitles; online results don't count as tracks. */
export function subtitleTracksSummary(tracks: readonly LabelledTrack[]): string {
  const counted = tracks.filter((track) => track.index >= CLOSED_CAPTIONS);
  if (counted.length === 0) return '';
  const shown = counted.find((track) => track.active);
  const label = shown ? trackLabel(shown) || translate('settings.on') : translate('common.off');
  return withCount(label, counted.length);
}

export function closedCaptionsLabel(captions: readonly ManifestCaption[]): string {
  const name = captions.length === 1 ? captions[0]!.name : '';
  return name ? `${name} [CC]` : translate('player.closedCaptions');
}

function nameOf(lang: string): string {
  return lang && languageName(lang);
}

function withCount(label: string, count: number): string {
  return count > 1 ? `${label} (${count})` : label;
}
