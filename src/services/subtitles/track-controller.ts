/**
 * The audio and subtitle choices of what plays: one list of each, the choice made when a stream's tracks become
 * known, and the viewer's own, which is remembered for the channel or the title.
 *
 * Every subtitle has one number, whichever way it comes to the screen: from 0 the stream's own, from 1000 and 2000 the
 * files beside a film, -1 none, and from -3 down what the online search offers.
 */

import { translate } from '../../i18n/translate';
import type { VodPlayback } from '../catalog/vod-playback';
import { createLogger } from '../log/logger';
import type { SubtitleSize, SubtitleStyle } from '../storage/settings/player-settings';
import { StorageService } from '../storage/storage-service';
import type { SubtitlePreference } from '../storage/user-data-records';
import type { ManifestTracks } from '../tracks/manifest-tracks';
import { audioTrackLabel, type LabelledTrack, subtitleTrackName } from '../tracks/stream-labels';
import { CLOSED_CAPTIONS, pickSubtitleOption, type TrackOption } from '../tracks/track-options';
import { AudioChoice, type EngineAudio } from './audio-choice';
import { embeddedSubtitleKey, readCachedEmbeddedSubtitle } from './embedded-subtitles';
import { FilmSubtitles } from './film-subtitles';
import { ManifestSubtitles } from './manifest-subtitles';
import {
  legacyPreferenceKey,
  type PlayedItem,
  preferenceKey,
  trackChoiceKeys,
  widerChoiceKey,
} from './played-item';
import type { SubtitleSidecar } from './sidecar';
import { clampSubtitleOffset, formatSubtitleOffset, shiftTextTrackCues } from './subtitle-offset';
import type { SubtitleCue } from './subtitle-text';
import { subtitleLanguagesFor, titleKeyOf } from './title-languages';

/** What the stream loader answers about the tracks of the engine in use. */
export interface EngineTracks extends EngineAudio {
  /** Some televisions tell a film's tracks only once it plays. */
  areTracksPending(): boolean;
  mseSubtitleOptions(): TrackOption[];
  setMseSubtitleTrack(index: number): boolean;
}

/** One row of the audio or subtitle menu, which draws its own row for "off". */
export interface TrackMenuEntry extends LabelledTrack {
  /** False for a track that the stream names but can't play. */
  available: boolean;
  /** A result of the online search. */
  online?: boolean;
  /** Shows more results of its language. */
  more?: boolean;
}

/** What the online search adds to the subtitles of films and episodes. */
export interface OnlineSubtitles {
  /** Rows at the end of the subtitle menu, numbered from -3 down. */
  entries(): TrackMenuEntry[];
  /** True when the search found subtitles that the rows didn't show. */
  loadEntries(): Promise<boolean>;
  /** One of the rows was chosen; true when the menu stays open. */
  select(index: number): boolean;
  /** Another stream is loaded, or none. */
  reset(): void;
  /** A film has begun: the subtitle that was found for it earlier comes back. */
  restore(item: VodPlayback): void;
  /** What was chosen by default, -1 for none, and in which languages subtitles are wanted. */
  noteDefault(choice: number, saved: SubtitlePreference | null, languages: readonly string[]): void;
  /** A subtitle from the search shows, so that another file may fit better. */
  canTryAnother(): boolean;
  /** True when another one shows; the offset is 0 then. */
  tryAnother(): Promise<boolean>;
  /** The viewer is done with moving the subtitle that shows, which they found at this offset. */
  noteTiming(offsetBefore: number): void;
  /** True while the list of results shows and takes the keys. */
  handleAction(action: string): boolean;
  closeResults(): void;
}

export interface TrackHandlers {
  /** A line for the viewer. */
  onMessage(text: string): void;
  /** Other tracks are offered or chosen, or their timing has changed. */
  onChange(): void;
}

const SUBTITLES_OFF = -1;
/** How often lines that an engine has added meanwhile are moved by the viewer's offset. */
const SHIFT_PERIOD_MS = 1000;
const SIZES: readonly SubtitleSize[] = ['small', 'medium', 'large', 'xlarge', 'xxlarge'];
const STYLES: readonly SubtitleStyle[] = ['default', 'black', 'yellow'];

const log = createLogger('Player');

export class TrackController {
  /** Null where there is no online search. */
  online: OnlineSubtitles | null = null;
  private readonly audio: AudioChoice;
  private readonly film = new FilmSubtitles();
  private readonly manifest = new ManifestSubtitles();
  private offset = 0;
  private shifting: ReturnType<typeof setInterval> | undefined;
  private embedded: Promise<boolean> = Promise.resolve(false);

  constructor(
    private readonly engine: EngineTracks,
    readonly played: PlayedItem,
    private readonly handlers: TrackHandlers,
  ) {
    this.audio = new AudioChoice(engine, played);
  }

  // What the player does

  /** Before every load. */
  resetForLoad(): void {
    this.stop();
    this.applySubtitleAppearance();
  }

  /** After the load of a film or an episode has started. */
  attachVod(item: VodPlayback): void {
    this.film.attach(item.subtitles);
    this.embedded = this.addEmbeddedSubtitle(item);
    this.online?.restore(item);
  }

  /** The loader has read a manifest itself, which only televisions need. */
  applyManifest(tracks: ManifestTracks): void {
    this.manifest.apply(tracks);
    this.audio.manifestAudio = tracks.audio;
    this.applyNativeAudioSelection();
    if (!this.engine.isMseActive() && this.manifest.options().length > 0) this.applySubtitleDefault([]);
  }

  /** The stream plays: only now a television surely takes what it is to draw itself. */
  reapplyNativeSubtitleCompositor(): void {
    const video = this.played.getVideoElement();
    if (video && !this.played.getVod() && !this.engine.isMseActive()) this.manifest.switchCaptions(video);
  }

  /** The page was hidden. */
  suspend(): void {
    this.manifest.stop();
  }

  stop(): void {
    this.manifest.clear();
    this.film.clear(this.played.getVideoElement());
    this.audio.manifestAudio = [];
    this.online?.reset();
    this.moveSubtitles(0);
  }

  // Sound

  getAudioTracks(): TrackMenuEntry[] {
    return this.audio.listed().map((option) => menuEntry(option, audioTrackLabel(option), option.available));
  }

  selectAudioTrack(index: number): void {
    const option = this.audio.select(index);
    if (!option) return;
    this.handlers.onMessage(translate('player.switchingAudio', { name: audioTrackLabel(option) }));
    this.handlers.onChange();
  }

  applyNativeAudioSelection(): void {
    if (!this.engine.isMseActive()) this.audio.applyDefault();
  }

  applyHlsAudioSelection(): void {
    if (this.engine.isMseActive()) this.audio.applyDefault();
  }

  // Subtitles

  getSubtitleTracks(): TrackMenuEntry[] {
    const tracks = this.subtitleOptions().map((option) => menuEntry(option, subtitleTrackName(option)));
    return this.played.getVod() && this.online ? [...tracks, ...this.online.entries()] : tracks;
  }

  /** True when the menu stays open, because the choice only listed more results. */
  selectSubtitleTrack(index: number): boolean {
    if (index < CLOSED_CAPTIONS) return this.online?.select(index) ?? false;
    const option = this.subtitleOptions().find((candidate) => candidate.index === index);
    if (option || index === SUBTITLES_OFF) void this.chooseSubtitles(option ?? null);
    return false;
  }

  /** Shows what the viewer chose, null for none, and remembers it. False when it can't be had. */
  async chooseSubtitles(option: TrackOption | null): Promise<boolean> {
    const { onMessage } = this.handlers;
    const item = this.played.getVod();
    this.rememberSubtitles(
      option?.index === CLOSED_CAPTIONS
        ? { off: false, name: '', lang: '', cc: true }
        : { off: !option, name: option?.name ?? '', lang: option?.lang ?? '' },
    );
    onMessage(
      option
        ? translate('player.subtitlesTrack', { name: subtitleTrackName(option) })
        : translate('player.subtitlesOff'),
    );
    const isShown = await this.showSubtitles(option?.index ?? SUBTITLES_OFF);
    if (!isShown && this.played.getVod() === item) onMessage(translate('subtitle.downloadFailed'));
    return isShown;
  }

  /** A film's own tracks and the files beside it; live streams have theirs in the engine. */
  applyNativeSubtitleSelection(): void {
    const item = this.played.getVod();
    if (!item || this.engine.isMseActive() || this.engine.areTracksPending()) return;
    if (this.film.activeFile >= 0) return;
    this.applySubtitleDefault(subtitleLanguagesFor(titleKeyOf(item), this.audio.language()));
  }

  applyHlsSubtitleSelection(): void {
    if (this.engine.isMseActive() && this.engine.mseSubtitleOptions().length > 0) {
      this.applySubtitleDefault([]);
    }
  }

  /** True when the search found subtitles that the list didn't hold. */
  async loadOnlineChoices(): Promise<boolean> {
    return this.online?.loadEntries() ?? false;
  }

  /** True while the results of the online search show and take the keys. */
  handleAction(action: string): boolean {
    return this.online?.handleAction(action) ?? false;
  }

  closeSubtitleSearch(): void {
    this.online?.closeResults();
  }

  // Files beside a film

  /** By their number, without those that couldn't be had. */
  get subtitleFiles(): ReadonlyMap<number, SubtitleSidecar> {
    return this.film.files;
  }

  /** The file that shows, or null. */
  get activeSubtitleFile(): SubtitleSidecar | null {
    return this.film.files.get(this.film.activeFile) ?? null;
  }

  /** Lines of the text file that shows, in its own time. */
  get activeSubtitleCues(): readonly SubtitleCue[] {
    return this.film.activeCues;
  }

  /** Settles with true when a subtitle read out of a copy of the film has joined the files. */
  get embeddedLookup(): Promise<boolean> {
    return this.embedded;
  }

  /** The choice that the file makes; it is only offered. */
  addSubtitleFile(sidecar: SubtitleSidecar, format: string): TrackOption {
    const index = this.film.add(sidecar, format);
    this.handlers.onChange();
    return this.subtitleOptions().find((option) => option.index === index)!;
  }

  /** One that showed when the title played before: it shows again, whatever was chosen by default meanwhile. */
  restoreSubtitleFile(sidecar: SubtitleSidecar, format: string): void {
    const { name } = this.addSubtitleFile(sidecar, format);
    const saved = StorageService.getSubtitlePref(preferenceKey(this.played), '');
    if (saved && !saved.off && saved.name === name) this.applySubtitleDefault([]);
    else this.chooseAmongMoreFiles();
  }

  // Timing

  /** Seconds; above 0 the lines come later. */
  get subtitleOffset(): number {
    return this.offset;
  }

  subtitleOffsetState(): { available: boolean; label: string } {
    const available = this.subtitleOptions().some(({ active, index }) => active && index !== CLOSED_CAPTIONS);
    return { available, label: formatSubtitleOffset(this.offset) };
  }

  /** Stored for the channel or the title. */
  setSubtitleOffset(seconds: number): void {
    const offset = clampSubtitleOffset(seconds);
    const key = preferenceKey(this.played);
    if (key) StorageService.setSubtitleOffset(key, offset, legacyPreferenceKey(this.played));
    log.debug('subtitle offset', offset, key ? '(persisted)' : '(not persisted)');
    this.moveSubtitles(offset);
    this.handlers.onChange();
  }

  // Looks

  subtitleAppearanceState(): { size: SubtitleSize; style: SubtitleStyle } {
    return { size: StorageService.getSubtitleSize(), style: StorageService.getSubtitleStyle() };
  }

  cycleSubtitleSize(): void {
    StorageService.setSubtitleSize(after(SIZES, StorageService.getSubtitleSize()));
    this.applySubtitleAppearance();
  }

  cycleSubtitleStyle(): void {
    StorageService.setSubtitleStyle(after(STYLES, StorageService.getSubtitleStyle()));
    this.applySubtitleAppearance();
  }

  private subtitleOptions(): TrackOption[] {
    if (this.engine.isMseActive()) return this.engine.mseSubtitleOptions();
    if (!this.played.getVod()) return this.manifest.options();
    const video = this.played.getVideoElement();
    return video ? this.film.options(video) : [];
  }

  /** The remembered choice, else a track in a wanted language, else a forced one. */
  private applySubtitleDefault(languages: readonly string[]): void {
    const saved = StorageService.getSubtitlePref(preferenceKey(this.played), widerChoiceKey(this.played));
    const options = this.subtitleOptions();
    const captions = saved?.cc && options.find(({ index }) => index === CLOSED_CAPTIONS);
    const choice = captions ? CLOSED_CAPTIONS : pickSubtitleOption(options, saved, languages);
    const reason = saved ? (saved.off ? '(off pref)' : '(saved pref)') : '(stream default)';
    log.info('subtitles:', options.length, 'track(s) | chosen:', choice, reason);
    void this.showSubtitles(choice);
    this.moveSubtitles(
      StorageService.getSubtitleOffset(preferenceKey(this.played), legacyPreferenceKey(this.played)),
    );
    if (this.played.getVod()) {
      const wanted = saved?.lang ? [saved.lang] : languages;
      this.online?.noteDefault(choice, saved, wanted);
    }
  }

  /** False for a file that can't be had: it is offered no longer, and the next best one shows. */
  private async showSubtitles(index: number): Promise<boolean> {
    const video = this.played.getVideoElement();
    let isShown = true;
    if (this.engine.isMseActive()) this.engine.setMseSubtitleTrack(index);
    else if (video && !this.played.getVod()) this.manifest.show(index, video);
    else if (video) {
      isShown = await this.film.show(index, video);
      if (!isShown) this.applyNativeSubtitleSelection();
    }
    this.handlers.onChange();
    return isShown;
  }

  private rememberSubtitles(choice: SubtitlePreference): void {
    const keys = trackChoiceKeys(this.played);
    for (const key of keys) StorageService.setSubtitlePref(key, choice);
    const picked = choice.off ? 'off' : choice.name || choice.lang || '(unnamed)';
    log.info(
      'subtitle: user picked',
      picked,
      keys.length > 0 ? '— saved to storage' : '(no channel key, not saved)',
    );
  }

  /** The one that was read out of a copy of this title earlier. Never fails. */
  private async addEmbeddedSubtitle(item: VodPlayback): Promise<boolean> {
    const languages = subtitleLanguagesFor(titleKeyOf(item), this.audio.language());
    if (languages.length === 0) return false;
    const { searchMeta, accountId, itemId, kind } = item;
    const episode = kind === 'episode' ? (searchMeta ?? {}) : undefined;
    const key = embeddedSubtitleKey(searchMeta?.tmdbId, accountId, itemId, episode);
    const subtitle = await readCachedEmbeddedSubtitle(key, languages);
    if (!subtitle || this.played.getVod() !== item) return false;
    const { lang, text, format, source } = subtitle;
    const name = subtitle.name === lang ? '' : subtitle.name;
    this.addSubtitleFile({ id: `mkv:${lang}`, name, lang, url: '', text }, format);
    log.info('mkv: applied cached subtitle', `lang=${lang}`, `from=${source}`);
    this.chooseAmongMoreFiles();
    return true;
  }

  /** Before the film's start its sound isn't known, nor whether subtitles are wanted: the start chooses then. */
  private chooseAmongMoreFiles(): void {
    if (this.played.getVideoElement()?.readyState) this.applyNativeSubtitleSelection();
  }

  /** An engine goes on adding lines at their own times, so they are moved again and again. */
  private moveSubtitles(seconds: number): void {
    this.offset = seconds;
    this.film.setOffset(seconds);
    this.manifest.setOffset(seconds);
    clearInterval(this.shifting);
    this.shiftStreamCues();
    if (seconds !== 0) this.shifting = setInterval(() => this.shiftStreamCues(), SHIFT_PERIOD_MS);
  }

  private shiftStreamCues(): void {
    for (const track of this.played.getVideoElement()?.textTracks ?? []) {
      const isDrawnHere = this.film.owns(track) || this.manifest.owns(track);
      const isText = track.kind === 'subtitles' || track.kind === 'captions';
      if (isText && !isDrawnHere) shiftTextTrackCues(track, this.offset);
    }
  }

  private applySubtitleAppearance(): void {
    const marks = this.played.getVideoElement()?.classList;
    if (!marks) return;
    const { size, style } = this.subtitleAppearanceState();
    for (const name of SIZES) marks.toggle(`subtitle-size-${name}`, name === size);
    for (const name of STYLES) marks.toggle(`subtitle-style-${name}`, name === style);
  }
}

function menuEntry({ index, lang, active }: TrackOption, label: string, available = true): TrackMenuEntry {
  return { index, label, lang, active, available };
}

function after<T>(choices: readonly T[], current: T): T {
  return choices[(choices.indexOf(current) + 1) % choices.length]!;
}
