/** Keeps the answer for as long as it is asked for with the same inputs, compared by identity. */
export class Memo<T> {
  private inputs: readonly unknown[] | null = null;
  private answer: T | undefined;

  get(inputs: readonly unknown[], work: () => T): T {
    const known = this.inputs;
    if (known?.length !== inputs.length || !inputs.every((input, i) => input === known[i])) {
      this.answer = work();
      this.inputs = inputs;
    }
    return this.answer as T;
  }
}
