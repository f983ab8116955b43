/** The place beneath the page where the television's film player draws. It follows the video element. */

/** The player counts on a screen of this width, whatever the page's. */
const SCREEN_WIDTH = 1920;

export type SetDisplayRect = (x: number, y: number, width: number, height: number) => void;

/** The element through which the page shows the player's picture. */
let plane: HTMLObjectElement | null = null;

export class VideoPlane {
  private readonly observer = new MutationObserver(() => this.syncLater());
  private syncTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly video: HTMLVideoElement,
    private readonly setDisplayRect: SetDisplayRect,
  ) {}

  show(): void {
    plane ??= createPlane();
    if (plane.nextElementSibling !== this.video) this.video.before(plane);
    plane.hidden = false;
  }

  follow(): void {
    this.sync();
    this.observer.observe(this.video, { attributeFilter: ['class', 'style'] });
  }

  hide(): void {
    this.observer.disconnect();
    clearTimeout(this.syncTimer);
    document.documentElement.classList.remove('avplay-fullscreen');
    if (plane) plane.hidden = true;
  }

  /** Several changes of one turn move the picture once. */
  private syncLater(): void {
    clearTimeout(this.syncTimer);
    this.syncTimer = setTimeout(() => this.sync());
  }

  private sync(): void {
    const box = this.video.getBoundingClientRect();
    if (!plane || box.width === 0 || box.height === 0) return;
    const root = document.documentElement;
    const scale = SCREEN_WIDTH / (root.clientWidth || SCREEN_WIDTH);
    const sides = [box.left, box.top, box.width, box.height] as const;
    const [left, top, width, height] = sides.map((side) => `${Math.round(side)}px`);
    const { zIndex } = getComputedStyle(this.video);
    Object.assign(plane.style, { zIndex, left, top, width, height });
    const onScreen = sides.map((side) => Math.round(side * scale)) as [number, number, number, number];
    const [x, y, screenWidth] = onScreen;
    root.classList.toggle('avplay-fullscreen', x <= 0 && y <= 0 && screenWidth >= SCREEN_WIDTH);
    this.setDisplayRect(...onScreen);
  }
}

function createPlane(): HTMLObjectElement {
  const element = document.createElement('object');
  element.id = 'avplay-plane';
  element.type = 'application/avplayer';
  return element;
}
