/** Subtitles over the film player's picture: the element's own would be drawn at its own time, which stands still. */

/** One line or block; the key changes with what it shows. */
export interface ShownCue {
  readonly key: string;
  content(): string | DocumentFragment;
}

let layer: HTMLElement | null = null;
/** What the layer shows, and how. */
let drawn = '';

/** In the looks that the viewer gave the element's subtitles. */
export function drawCues(video: HTMLVideoElement, cues: readonly ShownCue[]): void {
  const coveredBelow = video.style.getPropertyValue('--covered-below');
  layer?.style.setProperty('--covered-below', coveredBelow);
  const signature = `${cues.map(({ key }) => key).join('\n')}|${video.className}`;
  if (signature === drawn) return;
  drawn = signature;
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

export function clearCues(): void {
  drawn = '';
  layer?.replaceChildren();
}

/** Those of the element's own tracks, such as files beside the film. */
export function cuesAt(tracks: Iterable<TextTrack>, time: number): ShownCue[] {
  return [...tracks]
    .filter(({ mode }) => mode === 'showing')
    .flatMap(({ cues }) => Array.from((cues ?? []) as ArrayLike<VTTCue>))
    .filter(({ startTime, endTime }) => startTime <= time && time < endTime)
    .map((cue) => ({
      key: `${cue.startTime}:${cue.text}`,
      content: () => cue.getCueAsHTML?.() ?? cue.text,
    }));
}

/** Without the marks that some players leave in it. */
export function plainCue(text: string): ShownCue[] {
  return text ? [{ key: `av:${text}`, content: () => text.replace(/<[^>]*>/g, '') }] : [];
}

function createLayer(): HTMLElement {
  const element = document.createElement('div');
  element.id = 'avplay-cues';
  return element;
}
