/** A player over a loader that plays silence of any length in the real media element. For tests. */

import { vi } from 'vitest';
import type { VodPlayback } from '../../services/catalog/vod-playback';
import { channelStore } from '../../services/channels/channel-store';
import type { Programme } from '../../services/guide/guide-types';
import { type Channel, newChannel } from '../../services/playlist/channel';
import type { OsdSnapshot } from './osd/osd-snapshot';
import type { StreamLoader } from './player-controller';
import { PlayerController } from './player-controller';
import type { LoadOptions, PipelineCallbacks } from './stream/playback-pipeline';

const SAMPLE_RATE = 3000;

/** What the provider serves at an address: seconds of sound, or nothing that plays. */
export type Served = number | 'broken';

export class FakeLoader implements StreamLoader {
  readonly loads: { url: string; direct: boolean }[] = [];
  isMpegts = false;
  private video: HTMLVideoElement | null = null;

  constructor(
    private readonly callbacks: PipelineCallbacks,
    private readonly served: (url: string) => Served,
  ) {}

  setVideoElement(video: HTMLVideoElement | null): void {
    this.video = video;
  }
  load(url: string, _extras: unknown, options: LoadOptions = {}): void {
    this.loads.push({ url, direct: options.direct === true });
    const answer = this.served(url);
    if (answer === 'broken') queueMicrotask(() => this.callbacks.onError());
    else if (this.video) {
      if (this.isMpegts) {
        Object.defineProperty(this.video, 'duration', {
          value: Number.POSITIVE_INFINITY,
          configurable: true,
        });
      }
      this.video.src = URL.createObjectURL(silence(answer));
      if (!options.paused) void this.video.play().catch(() => {}); // given up for another stream
    }
  }
  /** The stream breaks off. */
  fail(): void {
    this.callbacks.onError();
  }
  destroy(): void {}
  currentLoadToken(): number {
    return this.loads.length;
  }
  videoLabel(): string {
    return '';
  }
  isMseActive(): boolean {
    return false;
  }
  isMpegtsActive(): boolean {
    return this.isMpegts;
  }
  isWholeFile(): boolean {
    return false;
  }
  mseAudioOptions(): never[] {
    return [];
  }
  areTracksPending(): boolean {
    return false;
  }
  mseSubtitleOptions(): never[] {
    return [];
  }
  setMseAudioTrack(): boolean {
    return false;
  }
  setMseSubtitleTrack(): boolean {
    return false;
  }
  streamInfo(): null {
    return null;
  }
  liveStart(): null {
    return null;
  }
  liveDelay(): number {
    return 0;
  }
  liveLag(): number {
    return 0;
  }
  drmLabel(): '' {
    return '';
  }
}

export interface PlayerSetup {
  channels?: Channel[];
  served?: (url: string) => Served;
}

export function setUpPlayer({ channels = [], served = () => 60 }: PlayerSetup = {}) {
  const view = openPage();
  showChannels(channels);
  const onBack = vi.fn();
  let loader!: FakeLoader;
  const player = new PlayerController(view, { onBack }, (callbacks) => {
    loader = new FakeLoader(callbacks, served);
    return loader;
  });
  player.init(document.querySelector('video')!);
  return { player, loader, onBack };
}

/** For the panels over the picture: a player that answers them without playing anything. */
export function standInPlayer(answers: object): PlayerController {
  const tracks = {
    getAudioTracks: () => [],
    getSubtitleTracks: () => [],
    loadOnlineChoices: async () => false,
    subtitleOffsetState: () => ({ available: true, label: '0' }),
    subtitleAppearanceState: () => ({ size: 'medium', style: 'default' }),
  };
  const player = {
    onChange() {},
    getCurrentChannel: () => null,
    getCurrentIndex: () => 0,
    getCurrentCatchupStart: () => null,
    media: { getVolume: () => 1 },
    pictureFormat: { aspectModeLabel: () => 'Auto' },
    ...answers,
    tracks: { ...tracks, ...('tracks' in answers && (answers.tracks as object)) },
  };
  return player as unknown as PlayerController;
}

/** The player's elements as the page has them; the answer is its view. */
export function openPage(): HTMLElement {
  const notice = document.querySelector('.toast'); // made once
  document.body.innerHTML = `
    <video id="video-player" autoplay muted style="position:absolute"></video>
    <div data-mini-video-slot style="position:absolute;left:1200px;top:200px;width:640px;height:360px"></div>
    <div id="view-player" class="hidden"><div id="player-osd" class="hidden"></div>
      <div id="subtitle-offset" class="hidden"></div></div>`;
  if (notice) document.body.append(notice);
  return document.querySelector<HTMLElement>('#view-player')!;
}

/** Puts a list into the channel store. */
export function showChannels(channels: readonly Channel[]): void {
  vi.spyOn(channelStore, 'getByIndex').mockImplementation((index) => channels[index] ?? null);
  vi.spyOn(channelStore, 'indexOf').mockImplementation((channel) => channels.indexOf(channel));
  Object.defineProperty(channelStore, 'channels', { value: channels, configurable: true });
}

export function channel(name: string, more: Partial<Channel> = {}): Channel {
  return { ...newChannel(name, `http://provider.test/${name}`), ...more };
}

export function film(name: string, more: Partial<VodPlayback> = {}): VodPlayback {
  return {
    url: `http://provider.test/${name}.mp4`,
    title: name,
    poster: '',
    accountId: 'pl1',
    itemId: name,
    kind: 'vod',
    subtitles: [],
    versionTag: '',
    ...more,
  };
}

/** On for a minute. */
export function programme(title: string, more: Partial<Programme> = {}): Programme {
  return { start: 0, stop: 60_000, title, description: '', category: '', icon: '', ...more };
}

/** What the display shows of a channel that plays, without a guide and without buttons. */
export const NEWS_ON_SCREEN: OsdSnapshot = {
  playback: { position: 0, duration: Number.POSITIVE_INFINITY, paused: false },
  starting: false,
  message: '',
  channel: channel('News'),
  channelName: 'News',
  channelNumber: 7,
  catchup: null,
  vodTitle: null,
  vodVersion: '',
  upNextSeconds: 0,
  dvr: null,
  nowPlaying: null,
  upcoming: null,
  streamInfo: null,
  scrubPreview: null,
  buttons: [],
  edgePanel: 'channels',
};

export function video(): HTMLVideoElement {
  return document.querySelector('video')!;
}

/** Waits for real media, however busy the machine is. A faked clock moves on meanwhile. */
export async function eventually(check: () => void): Promise<void> {
  await vi.waitFor(check, { timeout: 30_000 });
  // An element shows its new state before it sends the events that tell of it, and a busy page draws before it does.
  await new Promise((resolve) => requestAnimationFrame(resolve));
  await scheduler.postTask(() => {}, { priority: 'background' });
}

/** The player's own message or the notice at the bottom. */
export function shownText(selector: '#player-osd' | '.toast'): string {
  return document.querySelector(selector)?.textContent ?? '';
}

function silence(seconds: number): Blob {
  const length = seconds * SAMPLE_RATE;
  const header = new DataView(new ArrayBuffer(44));
  const text = (at: number, value: string) => {
    for (let i = 0; i < value.length; i++) header.setUint8(at + i, value.charCodeAt(i));
  };
  text(0, 'RIFF');
  header.setUint32(4, 36 + length, true);
  text(8, 'WAVEfmt ');
  header.setUint32(16, 16, true);
  header.setUint16(20, 1, true);
  header.setUint16(22, 1, true);
  header.setUint32(24, SAMPLE_RATE, true);
  header.setUint32(28, SAMPLE_RATE, true);
  header.setUint16(32, 1, true);
  header.setUint16(34, 8, true);
  text(36, 'data');
  header.setUint32(40, length, true);
  return new Blob([header, new Uint8Array(length).fill(128)], { type: 'audio/wav' });
}
