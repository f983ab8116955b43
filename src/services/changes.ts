/** How who owns data tells that it has changed. Whoever shows it draws itself anew; nobody else has to think of it. */
export class Changes<Facts extends unknown[] = []> {
  private readonly listeners = new Set<(...facts: Facts) => void>();

  /** Calls back after every change; the answer ends that. */
  readonly onChange = (listener: (...facts: Facts) => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  tell(...facts: Facts): void {
    for (const listener of [...this.listeners]) listener(...facts);
  }
}
