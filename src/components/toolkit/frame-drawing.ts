/** One drawing for each frame, however many changes asked for it. */
export class FrameDrawing {
  private frame = 0;

  constructor(private readonly draw: () => void) {}

  /** A drawing is on its way. */
  get isPending(): boolean {
    return this.frame !== 0;
  }

  request(): void {
    this.frame ||= requestAnimationFrame(() => this.run());
  }

  /** For a key that needs what was asked for: draws it at once instead of in the next frame. */
  flush(): void {
    if (this.isPending) this.run();
  }

  cancel(): void {
    cancelAnimationFrame(this.frame);
    this.frame = 0;
  }

  private run(): void {
    this.cancel();
    this.draw();
  }
}

/** Once the next frame is on the screen: what the viewer waits for comes first. */
export function afterNextFrame(work: () => void): void {
  requestAnimationFrame(() => setTimeout(work));
}
