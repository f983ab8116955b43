/** Subtitles over the film player's picture: the element's own would be drawn at its own time, which stands still. */

import { own } from './element-shim';

export interface CueSource {
  time(): number;
  /** What the film's own subtitles say now; empty for nothing. */
  line(): string;
}

/** One line or block; the key changes with what it shows. */
interface ShownCue {
  readonly key: string;
  content(): string | DocumentFragment;
}

let layer: HTMLElement | null = null;

export class CueLayer {
  private readonly hidden = new AbortController();
  /** What the layer shows, and how. */
  private drawn = '';

  constructor(
    private readonly video: HTMLVideoElement,
    private readonly source: CueSource,
  ) {}

  /** A paused film, too, shows at once which subtitles were chosen. */
  show(): void {
    const { signal } = this.hidden;
    own(this.video, 'textTracks').addEventListener('change', () => this.draw(), { signal });
  }

  /** In the looks that the viewer gave the element's subtitles. */
  draw(): void {
    const { video, source, hidden } = this;
    if (hidden.signal.aborted) return;
    const coveredBelow = video.style.getPropertyValue('--covered-below');
    layer?.style.setProperty('--covered-below', coveredBelow);
    const cues = [...filmCue(source.line()), ...fileCues(own(video, 'textTracks'), source.time())];
    const signature = `${cues.map(({ key }) => key).join('\n')}|${video.className}`;
    if (signature === this.drawn) return;
    this.drawn = signature;
    layer ??= createLayer();
    if (layer.parentElement !== video.parentElement) video.parentElement?.append(layer);
    layer.className = [...video.classList].filter((name) => /^subtitle-(size|style)-/.test(name)).join(' ');
    layer.replaceChildren(
      ...cues.map((cue) => {
        const block = document.createElement('div');
        block.className = 'avplay-cue';
        block.append(cue.content());
        return block;
      }),
    );
  }

  hide(): void {
    this.hidden.abort();
    layer?.replaceChildren();
  }
}

/** Without the marks that some players leave in it. */
function filmCue(text: string): ShownCue[] {
  return text ? [{ key: `av:${text}`, content: () => text.replace(/<[^<>]*>/g, '') }] : [];
}

/** Of the element's own tracks, such as files beside the film. */
function fileCues(tracks: Iterable<TextTrack>, time: number): ShownCue[] {
  return [...tracks]
    .filter(({ mode }) => mode === 'showing')
    .flatMap(({ cues }) => Array.from((cues ?? []) as ArrayLike<VTTCue>))
    .filter(({ startTime, endTime }) => startTime <= time && time < endTime)
    .map((cue) => ({
      key: `${cue.startTime}:${cue.text}`,
      content: () => cue.getCueAsHTML?.() ?? cue.text,
    }));
}

function createLayer(): HTMLElement {
  const element = document.createElement('div');
  element.id = 'avplay-cues';
  return element;
}
