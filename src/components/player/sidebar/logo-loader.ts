/**
 * Loads pictures beside the page and shows them one for each frame: decoding a screenful of logos at once would
 * make a moving list stutter.
 */

export class LogoLoader {
  private readonly decoded = new Set<string>();
  private readonly failed = new Set<string>();
  private readonly decoding = new Map<string, Promise<boolean>>();
  private readonly queue: string[] = [];
  private frame = 0;
  /** One for each set of wanted pictures; what arrives for an earlier one isn't shown. */
  private generation = 0;

  /** @param reveal puts a picture that is ready into its place */
  constructor(private readonly reveal: (url: string) => void) {}

  /** It can be drawn at once. */
  isReady(url: string): boolean {
    return this.decoded.has(url);
  }

  hasFailed(url: string): boolean {
    return this.failed.has(url);
  }

  noteFailure(url: string): void {
    this.failed.add(url);
    this.decoded.delete(url);
  }

  /** Asks for these pictures, and for no others any more. */
  load(urls: Iterable<string>): void {
    this.cancel();
    const { generation } = this;
    for (const url of new Set(urls)) {
      void this.decode(url).then((isReady) => {
        if (isReady && generation === this.generation) this.enqueue(url);
      });
    }
  }

  cancel(): void {
    this.generation++;
    this.queue.length = 0;
    cancelAnimationFrame(this.frame);
    this.frame = 0;
  }

  private enqueue(url: string): void {
    this.queue.push(url);
    this.frame ||= requestAnimationFrame(() => this.revealNext());
  }

  private revealNext(): void {
    const url = this.queue.shift();
    this.frame = this.queue.length > 0 ? requestAnimationFrame(() => this.revealNext()) : 0;
    if (url === undefined) return;
    this.decoded.add(url);
    this.reveal(url);
  }

  /** One attempt for each picture, however many rows and drawings ask for it. */
  private decode(url: string): Promise<boolean> {
    let attempt = this.decoding.get(url);
    if (!attempt) {
      attempt = decodePicture(url).catch(() => {
        this.failed.add(url);
        return false;
      });
      this.decoding.set(url, attempt);
    }
    return attempt;
  }
}

async function decodePicture(url: string): Promise<boolean> {
  const picture = new Image();
  picture.decoding = 'async';
  picture.src = url;
  await picture.decode();
  return true;
}
