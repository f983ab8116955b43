/** Stand-in until the overlays' own file is there: the ring over a picture that waits for data. */

export class BufferingIndicator {
  constructor(readonly delayMs: number) {}

  attachAfter(_video: HTMLVideoElement): void {}
  arm(): void {}
  clear(): void {}
  onMediaEvent(_name: string, _video: HTMLVideoElement): void {}
  setPercent(_value: number | null): void {}
  placeOver(_video: HTMLVideoElement): void {}
}
