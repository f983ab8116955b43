/** Reads a DASH manifest: its tracks and variants, and which DRM it asks for. */

import { dashTextSource } from './dash-text-source';
import type { ManifestAudio, ManifestCaption, ManifestSubtitle, VariantFacts } from './manifest-tracks';
import { type AdaptationSet, childrenNamed, descendantsNamed, firstText, setAttribute } from './mpd-elements';
import { codecCode, transferToVideoRange } from './stream-labels';

export interface MpdDrm {
  /**
   * "unsupported" means that protection is declared, but under a scheme that DRM_SCHEMES doesn't
   * list.
   */
  type: 'playready' | 'widevine' | 'clearkey' | 'unsupported';
  /** The scheme's id in lower case. */
  scheme: string;
}

/**
 * A text that is no readable manifest gives empty lists, false flags and a null drm. A readable
 * one without a Period still reports isLive and its DRM.
 */
export interface MpdSummary {
  audio: ManifestAudio[];
  subtitles: ManifestSubtitle[];
  closedCaptions: ManifestCaption[];
  variants: VariantFacts[];
  isLive: boolean;
  hasContentProtection: boolean;
  drm: MpdDrm | null;
}

type SetKind = 'video' | 'audio' | 'text';

const ROLE = 'urn:mpeg:dash:role:2011';
const TRANSFER = 'urn:mpeg:mpegb:cicp:transfercharacteristics';
const CEA_608 = 'urn:scte:dash:cc:cea-608:2015';
const CEA_708 = 'urn:scte:dash:cc:cea-708:2015';
/** Says that something is protected, but not how. */
const GENERIC_PROTECTION = 'urn:mpeg:dash:mp4protection:2011';
/** In the order in which they are preferred. */
const DRM_SCHEMES = [
  ['playready', 'urn:uuid:9a04f079-9840-4286-ab92-e65be0885f95'],
  ['widevine', 'urn:uuid:edef8ba9-79d6-4ace-a3c8-27dcd51d21ed'],
  ['clearkey', 'urn:uuid:e2719d58-a985-b3c9-781a-b030af78d30e'],
] as const;

const TEXT_TYPES = ['text/vtt', 'application/x-subtitle-vtt', 'application/ttml+xml'];
/**
 * Compared with the result of codecCode, so entries must be in lower case and without the dotted
 * part.
 */
const DOLBY_VISION = ['dvh1', 'dvhe', 'dvav', 'dva1', 'dav1', 'dvc1'];

/** The position, in seconds, moves the window of subtitle segments along. Never throws. */
export function parseMpd(text: string, manifestUrl = '', position?: number): MpdSummary {
  const root = parseRoot(text);
  const drm = root && detectMpdDrm(root);
  const summary: MpdSummary = {
    audio: [],
    subtitles: [],
    closedCaptions: [],
    variants: [],
    isLive: root?.getAttribute('type') === 'dynamic',
    hasContentProtection: drm !== null,
    drm,
  };
  // Tracks come from the first Period alone, whereas the DRM search above covers the whole
  // document.
  const period = root && descendantsNamed(root, 'Period')[0];
  if (!root || !period) return summary;

  const sets = childrenNamed(period, 'AdaptationSet').map((element) => ({
    element,
    representations: childrenNamed(element, 'Representation'),
  }));
  // Sets whose kind can't be told (null) match no filter and so appear in no list.
  const ofKind = (kind: SetKind) => sets.filter((set) => kindOf(set) === kind);
  const audioSets = ofKind('audio');
  // The manifest lists sound apart from the picture, so one description is drawn from the audio
  // sets and copied into each video variant. The codec is that of the first audio set that names
  // one.
  const sound = {
    audioCodec: audioSets.map((set) => setAttribute(set, 'codecs')).find(Boolean) ?? '',
    atmos: audioSets.some(hasAtmos),
  };
  return {
    ...summary,
    audio: audioOf(audioSets),
    subtitles: ofKind('text').map((set) => ({
      name: labelOf(set.element),
      lang: set.element.getAttribute('lang') ?? '',
      isDefault: hasRole(set.element, 'main'),
      isForced: hasRole(set.element, 'forced-subtitle'),
      dash: dashTextSource(root, period, set, manifestUrl, position),
    })),
    closedCaptions: ofKind('video').flatMap(({ element }) => captionsOf(element)),
    variants: ofKind('video').flatMap((set) => variantsOf(set, sound)),
  };
}

/** The DRM that the manifest asks for, or null. */
function detectMpdDrm(root: Element): MpdDrm | null {
  // The ids are lowered because DRM_SCHEMES is in lower case and a manifest may write its UUIDs in
  // capitals. The generic entry is dropped, so on its own it counts as no DRM.
  const schemes = descendantsNamed(root, 'ContentProtection')
    .map((element) => (element.getAttribute('schemeIdUri') ?? '').toLowerCase())
    .filter((scheme) => scheme !== '' && scheme !== GENERIC_PROTECTION);
  // The search walks DRM_SCHEMES, not the manifest, so a manifest that lists Widevine before
  // PlayReady still gives "playready".
  const known = DRM_SCHEMES.find(([, scheme]) => schemes.includes(scheme));
  if (known) return { type: known[0], scheme: known[1] };
  return schemes[0] ? { type: 'unsupported', scheme: schemes[0] } : null;
}

/** Frames per second of "25" or "30000/1001"; 0 when unreadable. */
export function parseFrameRate(text: string): number {
  // "30000/1001" gives about 29.97, and "25" is divided by 1. "30/0" gives Infinity and "abc" NaN,
  // which the check below turns into 0.
  const [frames = '', seconds] = text.split('/');
  const rate = Number(frames) / (seconds === undefined ? 1 : Number(seconds));
  return Number.isFinite(rate) && rate > 0 ? rate : 0;
}

function parseRoot(text: string): Element | null {
  // DOMParser doesn't throw on malformed XML but puts a parsererror element into the document. It
  // can stand beneath an MPD root, so checking the root's name alone isn't enough.
  const document = new DOMParser().parseFromString(text, 'application/xml');
  const root = document.documentElement;
  return root?.localName === 'MPD' && descendantsNamed(root, 'parsererror').length === 0 ? root : null;
}

/**
 * An explicit contentType wins over the MIME type. Subtitles packed in MP4 have the MIME type
 * application/mp4, so only their codec tells them: "stpp.ttml.im1t" makes the set text, while
 * another codec there leaves it null.
 */
function kindOf(set: AdaptationSet): SetKind | null {
  const contentType = set.element.getAttribute('contentType');
  if (contentType === 'video' || contentType === 'audio' || contentType === 'text') return contentType;
  const mime = setAttribute(set, 'mimeType').toLowerCase();
  const isTimedText =
    mime === 'application/mp4' && /^(?:stpp|wvtt)(?:\.|$)/.test(setAttribute(set, 'codecs'));
  if (isTimedText || TEXT_TYPES.includes(mime)) return 'text';
  if (mime.startsWith('video/')) return 'video';
  return mime.startsWith('audio/') ? 'audio' : null;
}

/** The main role marks the default, else a priority above all others. */
function audioOf(sets: AdaptationSet[]): ManifestAudio[] {
  const mains = sets.map(({ element }) => hasRole(element, 'main'));
  const priorities = sets.map(({ element }) =>
    Number.parseInt(element.getAttribute('selectionPriority') ?? '0', 10),
  );
  // The leading 0 keeps the result finite when there are no sets, and unreadable priorities are
  // left out.
  const highest = Math.max(0, ...priorities.filter(Number.isFinite));
  // Priorities 1, 3, 2 make the second set the default; 3, 3, 1 make none, since the top is
  // shared. If all are 0, none is the default either. Once any set has the main role, priorities
  // are ignored and each set with that role is a default.
  const isAlone = priorities.filter((priority) => priority === highest).length === 1;
  return sets.map(({ element }, index) => ({
    name: labelOf(element),
    lang: element.getAttribute('lang') ?? '',
    isDefault: mains.includes(true)
      ? mains[index] === true
      : highest > 0 && isAlone && priorities[index] === highest,
  }));
}

function variantsOf(set: AdaptationSet, sound: Pick<VariantFacts, 'audioCodec' | 'atmos'>): VariantFacts[] {
  // The set's own property comes first, then that of its first Representation; the range found
  // holds for all variants of the set. With neither, Number(null) is 0, which stands for no range.
  const transfer = propertyValue(set.element, TRANSFER) ?? propertyValue(set.representations[0], TRANSFER);
  const range = transferToVideoRange(Number(transfer));
  // A set without Representations still yields one variant, read from the set's own attributes.
  const representations = set.representations.length > 0 ? set.representations : [undefined];
  return representations.map((representation) => {
    // A Representation inherits what it doesn't state from its set. The || also treats an empty
    // attribute as not stated.
    const read = (name: string): string =>
      representation?.getAttribute(name) || set.element.getAttribute(name) || '';
    const videoCodec = read('codecs');
    // Missing sizes parse to NaN and become 0. A Dolby Vision codec such as "dvh1.08.06" counts as
    // PQ only if no transfer property gave a range, so a stated HLG stays.
    return {
      width: Number.parseInt(read('width'), 10) || 0,
      height: Number.parseInt(read('height'), 10) || 0,
      videoCodec,
      ...sound,
      videoRange: range || (DOLBY_VISION.includes(codecCode(videoCodec)) ? 'PQ' : ''),
      frameRate: parseFrameRate(read('frameRate')),
    };
  });
}

/** Caption services inside the picture, such as "CC1=eng" or "1=lang:eng;2=lang:spa". */
function captionsOf(videoSet: Element): ManifestCaption[] {
  return childrenNamed(videoSet, 'Accessibility').flatMap((descriptor) => {
    const scheme = descriptor.getAttribute('schemeIdUri');
    if (scheme !== CEA_608 && scheme !== CEA_708) return [];
    return (descriptor.getAttribute('value') ?? '').split(';').flatMap((piece) => {
      // Under the 708 scheme "1=lang:eng;2=lang:spa" gives SERVICE1 with "eng" and SERVICE2 with
      // "spa"; under 608 "CC1=eng" keeps CC1. A bare "CC1" has an empty language, and the empty
      // piece after a trailing semicolon is skipped.
      const [channelText = '', ...rest] = piece.split('=');
      const channel = channelText.trim();
      if (!channel) return [];
      // Further parameters may follow the language after a comma, so "lang:eng,war:1" is cut to
      // "eng".
      const lang = rest
        .join('=')
        .trim()
        .replace(/^lang:/i, '')
        .split(',', 1)[0]!
        .trim();
      const instreamId = scheme === CEA_708 && /^\d+$/.test(channel) ? `SERVICE${channel}` : channel;
      return { name: '', lang, instreamId, isDefault: false };
    });
  });
}

/**
 * Looks at the set and its first Representation only. Both tests must hold for the same property:
 * a scheme that mentions Dolby and a value with JOC as a whole word.
 */
function hasAtmos({ element, representations }: AdaptationSet): boolean {
  return [element, ...representations.slice(0, 1)].some((level) =>
    ['SupplementalProperty', 'EssentialProperty', 'AudioChannelConfiguration']
      .flatMap((name) => childrenNamed(level, name))
      .some(
        (property) =>
          /dolby/i.test(property.getAttribute('schemeIdUri') ?? '') &&
          /\bJOC\b/i.test(property.getAttribute('value') ?? ''),
      ),
  );
}

/**
 * An essential property is found before a supplemental one of the same scheme. Null, rather than
 * an empty string, lets variantsOf go on to its second source.
 */
function propertyValue(element: Element | undefined, scheme: string): string | null {
  if (!element) return null;
  const properties = ['EssentialProperty', 'SupplementalProperty'].flatMap((name) =>
    childrenNamed(element, name),
  );
  return (
    properties.find((property) => property.getAttribute('schemeIdUri') === scheme)?.getAttribute('value') ??
    null
  );
}

function hasRole(set: Element, role: string): boolean {
  // A Role without a scheme is taken as a DASH role, while "main" under some other scheme doesn't
  // count.
  return childrenNamed(set, 'Role').some(
    (element) =>
      (element.getAttribute('schemeIdUri') ?? ROLE) === ROLE && element.getAttribute('value') === role,
  );
}

function labelOf(set: Element): string {
  // Empty when the set has no label of either kind, which leaves the naming to whoever shows the
  // track.
  return firstText(set, 'Label') || set.getAttribute('label') || '';
}
