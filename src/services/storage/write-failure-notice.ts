/** Tells the viewer once that something could not be saved, and again only after it was saved in between. */
export class WriteFailureNotice {
  private readonly failing = new Set<string>();
  private handler: (() => void) | null = null;

  setHandler(handler: () => void): void {
    this.handler = handler;
  }

  failed(what: string): void {
    if (this.failing.has(what)) return;
    this.failing.add(what);
    this.handler?.();
  }

  succeeded(what: string): void {
    this.failing.delete(what);
  }
}
