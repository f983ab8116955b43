/** Playback, spoken languages and subtitles. */

import { CONFIG } from '../../../config/config';
import { inSeconds } from '../../../i18n/punctuation';
import { currentLocale } from '../../../i18n/translate';
import { clamp } from '../../clamp';
import { isFiniteNumber, isText } from '../../json-values';
import { choice, listOrNull, type Setting, text, toggle } from './setting';

export type SubtitleSize = 'small' | 'medium' | 'large' | 'xlarge' | 'xxlarge';
export type SubtitleStyle = 'default' | 'black' | 'yellow';

/** 0 to 1. */
const volume: Setting<number> = {
  key: 'player_volume',
  default: 1,
  read: boundedVolume,
  write: boundedVolume,
};

/** Most wanted first. A list the viewer emptied stays empty. */
const subtitleLanguages: Setting<string[]> = {
  key: 'subtitle_lang_priority',
  /** The interface's language, then English. Chinese keeps its variant: the language pickers know no other Chinese. */
  get default() {
    const locale = currentLocale();
    const language = locale === 'zh-CN' ? locale : locale.split('-', 1)[0]!;
    return language === 'en' ? ['en'] : [language, 'en'];
  },
  read: (stored) => (Array.isArray(stored) ? stored.filter(isText) : undefined),
  write: (languages) => languages.filter(isText),
};

export const PLAYER_SETTINGS = {
  PlayerVolume: volume,
  /** Seconds. */
  SeekStep: choice('seek_step', CONFIG.PLAYER.SEEK_STEPS, CONFIG.PLAYER.SEEK_STEP, {
    category: 'playback',
    control: 'seek-step',
    label: 'settings.seekStep',
    hint: 'settings.seekStepHint',
    choiceLabel: (seconds) => inSeconds(seconds),
  }),
  TvWebPlayer: toggle('tv_web_player', false),
  /** Preferred audio languages, or null. */
  AudioLanguages: listOrNull('audio_languages'),
  SubtitleLanguagePriority: subtitleLanguages,
  /** Whether subtitles also show in a language that the viewer understands when it is spoken. */
  SubtitlesInAudioLanguage: toggle('subtitles_in_audio_language', false, {
    category: 'subtitles',
    control: 'subs-in-audio-language',
    label: 'settings.subtitlesInAudioLanguage',
    hint: 'settings.subtitlesInAudioLanguageHint',
  }),
  SubtitleSize: choice<SubtitleSize>(
    'subtitle_cue_size',
    ['small', 'medium', 'large', 'xlarge', 'xxlarge'],
    'medium',
  ),
  SubtitleStyle: choice<SubtitleStyle>('subtitle_cue_style', ['default', 'black', 'yellow'], 'default'),
  /** How the last extraction of embedded subtitles went; kept for support, read by nobody. */
  SubtitleExtractionStatus: text('mkv_subtitle_status'),
};

function boundedVolume(level: unknown): number | undefined {
  return isFiniteNumber(level) ? clamp(level, 0, 1) : undefined;
}
