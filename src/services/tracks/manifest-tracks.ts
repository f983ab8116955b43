/** What a manifest says about its tracks and variants, whichever format it was written in. */

export interface ManifestAudio {
  name: string;
  lang: string;
  isDefault: boolean;
}

export interface DashTextSegment {
  url: string;
  /** Seconds on the presentation timeline. */
  start: number;
  duration: number;
  /** The byte range inside `url`, where the manifest gives one. */
  range?: string;
}

/** Where the text of a DASH subtitle track lies; "native" tracks are drawn by the playing engine. */
export interface DashTextSource {
  kind: 'webvtt' | 'native';
  segments?: DashTextSegment[];
  /** The one file that holds the whole track. */
  url?: string;
}

export interface ManifestSubtitle {
  name: string;
  lang: string;
  isDefault: boolean;
  isForced: boolean;
  /** The rendition's playlist (HLS). */
  uri?: string;
  dash?: DashTextSource;
}

export interface ManifestCaption {
  name: string;
  lang: string;
  /** The caption service inside the picture, such as CC1 or SERVICE2. */
  instreamId: string;
  isDefault: boolean;
}

export interface VariantFacts {
  /** Picture size in pixels; 0 when unknown. */
  width: number;
  height: number;
  videoCodec: string;
  audioCodec: string;
  atmos: boolean;
  /** "PQ", "HLG", another HLS video range, or empty. */
  videoRange: string;
  /** 0 when unknown. */
  frameRate: number;
}

/** The tracks of a manifest that the stream loader has read itself. */
export interface ManifestTracks {
  /** Empty unless there is a choice. */
  audio: ManifestAudio[];
  subtitles: ManifestSubtitle[];
  closedCaptions: ManifestCaption[];
  variants: VariantFacts[];
  /** The manifest's address when it has subtitles, else empty. */
  masterUrl: string;
  /** The first variant's playlist (HLS with subtitles). */
  videoVariantUrl?: string;
}
