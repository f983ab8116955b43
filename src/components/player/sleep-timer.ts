/** Stand-in until the overlays' own file is there: stops playback after a while. */

export type SleepChoice = number | 'end';

export class SleepTimer {
  readonly choice: SleepChoice = 0;
  readonly atEnd: boolean = false;

  setHandler(_stop: () => void): void {}
  minutesLeft(): number {
    return 0;
  }
  cycle(_includeEnd: boolean): SleepChoice {
    return 0;
  }
  set(_choice: SleepChoice): void {}
  /** True when the key was used up by switching the timer off. */
  noteInput(): boolean {
    return false;
  }
  titleEnded(): void {}
}

export const sleepTimer = new SleepTimer();
