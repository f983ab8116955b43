/** The television's player for tests: it notes what it is told, and the test answers in its place. */

import type { AvplayListener, AvplayPlayer, AvplayStream } from './avplay-player';

interface Question {
  done(): void;
  failed(error: unknown): void;
}

export class FakeAvplay implements AvplayPlayer {
  /** Without those of the display. */
  readonly calls: string[] = [];
  readonly rects: string[] = [];
  listener!: AvplayListener;
  /** What the player works on: "prepare", "seek 10000", "restore". */
  readonly asked: [string, Question][] = [];
  durationMs = 120_000;
  positionMs = 0;
  tracks: AvplayStream[] = [];

  /** Answers the last question, once the page has done what it had still to do. */
  async answer(outcome: 'done' | 'failed' = 'done', error: unknown = 'PLAYER_ERROR'): Promise<void> {
    const [, question] = this.asked.at(-1)!;
    if (outcome === 'done') question.done();
    else question.failed(error);
    await settled();
  }

  open = (): void => this.note('open');
  setListener = (listener: AvplayListener): void => {
    this.listener = listener;
  };
  setDisplayMethod = (): void => {};
  setDisplayRect = (...rect: number[]): void => void this.rects.push(rect.join());
  prepareAsync = (done: () => void, failed: (error: unknown) => void): void =>
    this.ask('prepare', { done, failed });
  play = (): void => this.note('play');
  pause = (): void => this.note('pause');
  stop = (): void => this.note('stop');
  close = (): void => this.note('close');
  suspend = (): void => this.note('suspend');
  restoreAsync = (
    _url: null,
    _time: number,
    _prepare: boolean,
    done: () => void,
    failed: (error: unknown) => void,
  ): void => this.ask('restore', { done, failed });
  seekTo = (ms: number, done: () => void, failed: (error: unknown) => void): void =>
    this.ask(`seek ${ms}`, { done, failed });
  getDuration = (): number => this.durationMs;
  getCurrentTime = (): number => this.positionMs;
  getState = (): string => 'FAKE';
  getCurrentStreamInfo = (): AvplayStream[] => [
    { index: 0, type: 'VIDEO', extra_info: '{"Width":"1280","Height":720}' },
  ];
  getTotalTrackInfo = (): AvplayStream[] => this.tracks;
  setSelectTrack = (type: string, index: number): void => this.note(`${type} ${index}`);
  setSilentSubtitle = (isSilent: boolean): void => this.note(isSilent ? 'subtitles off' : 'subtitles on');

  private note(call: string): void {
    this.calls.push(call);
  }

  private ask(name: string, question: Question): void {
    this.note(name);
    this.asked.push([name, question]);
  }
}

/** Events and what follows from them come in later microtasks. */
export function settled(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => resolve();
    port2.postMessage(null);
  });
}
