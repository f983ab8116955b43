/** For tests: stand-ins that write down what is called on them. */

export class CallLog {
  readonly calls: string[] = [];

  /**
   * An object of which every property is a function that logs its call, except those that are given.
   * @param given values, and functions whose answer matters; these are logged too
   */
  standIn<T extends object>(name: string, given: Partial<NoInfer<T>> = {}): T {
    const get = (_: object, property: string | symbol): unknown => {
      const value = (given as Record<string | symbol, unknown>)[property];
      if (property in given && typeof value !== 'function') return value;
      return (...args: unknown[]) => {
        this.calls.push([`${name}.${String(property)}`, ...args.filter(isPlain)].join(' '));
        return typeof value === 'function' ? value(...args) : undefined;
      };
    };
    return new Proxy({}, { get }) as T;
  }

  /** What was called since the last time. */
  take(): string[] {
    return this.calls.splice(0);
  }
}

function isPlain(value: unknown): boolean {
  return value !== null && ['string', 'number', 'boolean'].includes(typeof value);
}
