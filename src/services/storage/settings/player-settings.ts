/** Playback, spoken languages and subtitles. */

import { CONFIG } from '../../../config/config';
import { currentLocale } from '../../../i18n/translate';
import type { SettingsStore } from '../settings-store';
import { isFiniteNumber, isText, listOrNull, oneOf, textsOf } from './stored-values';

const SUBTITLE_SIZES = ['small', 'medium', 'large', 'xlarge', 'xxlarge'] as const;
export type SubtitleSize = (typeof SUBTITLE_SIZES)[number];
const SUBTITLE_STYLES = ['default', 'black', 'yellow'] as const;
export type SubtitleStyle = (typeof SUBTITLE_STYLES)[number];

export function playerSettings(store: SettingsStore) {
  return {
    /** 0 to 1. */
    getPlayerVolume(): number {
      const level = store.get<unknown>('player_volume', 1);
      return isFiniteNumber(level) ? clampVolume(level) : 1;
    },
    /** False when the level is no number or could not be stored. */
    setPlayerVolume: (level: number): boolean =>
      isFiniteNumber(level) && store.set('player_volume', clampVolume(level)),

    /** Seconds. */
    getSeekStep: (): number =>
      oneOf(
        store.get('seek_step', CONFIG.PLAYER.SEEK_STEP),
        CONFIG.PLAYER.SEEK_STEPS,
        CONFIG.PLAYER.SEEK_STEP,
      ),
    setSeekStep(seconds: number): void {
      if (CONFIG.PLAYER.SEEK_STEPS.includes(seconds)) store.set('seek_step', seconds);
    },

    getTvWebPlayer: (): boolean => store.get<unknown>('tv_web_player', false) === true,
    setTvWebPlayer(on: boolean): void {
      store.set('tv_web_player', on);
    },

    /** Preferred audio languages, or null. */
    getAudioLanguages(): string[] | null {
      const languages = textsOf(store.get('audio_languages', null));
      return languages.length ? languages : null;
    },
    setAudioLanguages(languages: readonly string[] | null): void {
      store.set('audio_languages', listOrNull(languages));
    },

    /** Most wanted first. A list the viewer emptied stays empty. */
    getSubtitleLanguagePriority(): string[] {
      const stored = store.get<unknown>('subtitle_lang_priority', null);
      return Array.isArray(stored) ? stored.filter(isText) : defaultSubtitleLanguages();
    },
    setSubtitleLanguagePriority(languages: readonly string[]): void {
      store.set('subtitle_lang_priority', languages.filter(isText));
    },

    getSubtitleSize: (): SubtitleSize =>
      oneOf(store.get('subtitle_cue_size', 'medium'), SUBTITLE_SIZES, 'medium'),
    setSubtitleSize(size: SubtitleSize): void {
      store.set('subtitle_cue_size', size);
    },

    getSubtitleStyle: (): SubtitleStyle =>
      oneOf(store.get('subtitle_cue_style', 'default'), SUBTITLE_STYLES, 'default'),
    setSubtitleStyle(style: SubtitleStyle): void {
      store.set('subtitle_cue_style', style);
    },

    /** How the last extraction of embedded subtitles went; kept for support, read by nobody. */
    setSubtitleExtractionStatus(status: string): void {
      store.set('mkv_subtitle_status', status);
    },
  };
}

function clampVolume(level: number): number {
  return Math.max(0, Math.min(1, level));
}

/** The interface's language, then English. */
function defaultSubtitleLanguages(): string[] {
  const language = currentLocale().split('-', 1)[0]!;
  return language === 'en' ? ['en'] : [language, 'en'];
}
