/** The sound and subtitle tracks that the player found in a film, in the shape of a media element's own. */

import { plainText } from '../../services/json-values';
import { createLogger } from '../../services/log/logger';
import type { ElementAudioTrack } from '../../services/tracks/track-options';
import { type AvplayStream, extraInfo, type GuardedPlayer } from './avplay-player';

export interface AvplayTrackHandlers {
  /** Whether another sound track can be chosen now, or only when the player plays on. */
  isPlaying(): boolean;
  /** Another line of the player's subtitles shows, or none. */
  onLine(): void;
}

type SubtitleTrack = Pick<TextTrack, 'id' | 'kind' | 'label' | 'language' | 'cues' | 'mode'>;

const NONE = -1;
/** For lines that don't say how long they stay. */
const LINE_MS = 4000;

const log = createLogger('Player');

export class AvplayTracks {
  audio: readonly ElementAudioTrack[] = [];
  text: readonly SubtitleTrack[] = [];
  /** The player has told them. */
  isKnown = false;
  private activeAudio = NONE;
  /** Chosen while the player couldn't change over. */
  private pendingAudio = NONE;
  private activeText = NONE;
  private line = { text: '', until: 0 };

  constructor(
    private readonly player: GuardedPlayer,
    private readonly handlers: AvplayTrackHandlers,
  ) {}

  read(): void {
    const found = this.player.read<AvplayStream[]>('getTotalTrackInfo', [], (api) => api.getTotalTrackInfo());
    const ofType = (wanted: string) => found.filter(({ type }) => type === wanted);
    this.isKnown = true;
    this.audio = ofType('AUDIO').map((track, position) => this.audioTrack(track, position));
    this.text = ofType('TEXT').map((track, position) => this.textTrack(track, position));
    if (this.activeAudio === NONE) this.activeAudio = ofType('AUDIO')[0]?.index ?? NONE;
    log.info('avplay tracks', `audio=${languages(this.audio)}`, `text=${languages(this.text)}`);
    if (this.text.length > 0) this.setSilent(true);
  }

  /** To be called whenever the player plays on. */
  sendPendingAudio(): void {
    const index = this.pendingAudio;
    this.pendingAudio = NONE;
    if (index !== NONE) this.select('AUDIO', index);
  }

  showLine(duration: number, text: string): void {
    const shownFor = Number.isFinite(duration) && duration > 0 ? duration : LINE_MS;
    this.line = { text, until: Date.now() + shownFor };
    this.handlers.onLine();
  }

  /** What the player's subtitles say now; empty for nothing. */
  get currentLine(): string {
    return this.activeText !== NONE && Date.now() < this.line.until ? this.line.text : '';
  }

  private audioTrack(stream: AvplayStream, position: number) {
    const { index } = stream;
    const isActive = () => this.activeAudio === index;
    const choose = () => this.chooseAudio(index);
    return {
      id: String(index),
      kind: position === 0 ? 'main' : 'alternative',
      label: '',
      language: plainText(extraInfo(stream).language),
      get enabled() {
        return isActive();
      },
      /** The player always plays one: another is chosen instead of this one being turned off. */
      set enabled(isEnabled: boolean) {
        if (isEnabled) choose();
      },
    };
  }

  private textTrack(stream: AvplayStream, position: number): SubtitleTrack {
    const { index } = stream;
    const isActive = () => this.activeText === index;
    const setShown = (isShown: boolean) => (isShown ? this.showText(index) : this.hideText(index));
    return {
      id: `avplay-text-${position}`,
      kind: 'subtitles',
      label: '',
      language: plainText(extraInfo(stream).track_lang),
      cues: null,
      get mode() {
        return isActive() ? 'showing' : 'disabled';
      },
      set mode(mode: TextTrackMode) {
        setShown(mode === 'showing');
      },
    };
  }

  private chooseAudio(index: number): void {
    if (index === this.activeAudio) return;
    if (!this.handlers.isPlaying()) this.pendingAudio = index;
    else if (this.select('AUDIO', index)) this.pendingAudio = NONE;
    else return;
    this.activeAudio = index;
  }

  private showText(index: number): void {
    if (index === this.activeText) return;
    this.activeText = index;
    this.line.text = '';
    this.select('TEXT', index);
    this.setSilent(false);
    this.handlers.onLine();
  }

  private hideText(index: number): void {
    if (index !== this.activeText) return;
    this.activeText = NONE;
    this.line.text = '';
    this.setSilent(true);
    this.handlers.onLine();
  }

  private select(type: 'AUDIO' | 'TEXT', index: number): boolean {
    return this.player.call(`setSelectTrack ${type} ${index}`, (api) => api.setSelectTrack(type, index));
  }

  private setSilent(isSilent: boolean): void {
    this.player.call('setSilentSubtitle', (api) => api.setSilentSubtitle(isSilent));
  }
}

function languages(tracks: readonly { language: string }[]): string {
  return tracks.map(({ language }) => language || '?').join(',') || 'none';
}
