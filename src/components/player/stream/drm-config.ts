/** DRM settings of a DASH stream, read from the stream properties of its playlist entry. */

export type DrmConfig =
  | {
      type: 'widevine';
      /** May be empty, as for every key system. */
      licenseUrl: string;
      headers: Record<string, string>;
      /** What the playlist asks for and playback can't honour. */
      unsupportedOptions: string[];
    }
  | {
      type: 'clearkey';
      licenseUrl: string;
      headers: Record<string, string>;
      /** Key ids to keys, 32 lower-case hexadecimal digits each. */
      clearKeys: Record<string, string>;
      unsupportedOptions: string[];
    }
  | { type: 'playready'; licenseUrl: string; customData: string; unsupportedOptions: string[] }
  /** `value` names the key system, or says what is wrong; it may hold secrets of the playlist. */
  | { type: 'unsupported'; value: string };

/** The configurations that the DASH engine is given. */
export type EngineDrmConfig = Extract<DrmConfig, { type: 'widevine' | 'clearkey' }>;
