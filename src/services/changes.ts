/** How who owns data tells that it has changed. Whoever shows it draws itself anew; nobody else has to think of it. */
export class Changes {
  private readonly listeners = new Set<() => void>();

  /** Calls back after every change; the answer ends that. */
  readonly onChange = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  tell(): void {
    for (const listener of [...this.listeners]) listener();
  }
}
