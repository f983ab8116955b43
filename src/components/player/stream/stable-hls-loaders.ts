/**
 * Gives every segment of a live HLS playlist an address that lasts. Some providers hand out new addresses
 * for the same segments with each reload, which the engine would take for new segments. So it is shown
 * addresses made from the segment's number, and the real one travels inside.
 */

import type {
  default as Hls,
  HlsConfig,
  Loader,
  LoaderCallbacks,
  LoaderConfiguration,
  LoaderContext,
} from 'hls.js';
import type { OpenedPlaylist } from './stream-probe';

type HlsClass = typeof Hls;
type LoaderClass = new (config: HlsConfig) => Loader<LoaderContext>;

export interface StableLoaders {
  pLoader: NonNullable<HlsConfig['pLoader']>;
  fLoader: NonNullable<HlsConfig['fLoader']>;
}

/** Never asked for: nothing under "invalid" resolves. */
const SEGMENT_BASE = 'https://segment.invalid/';
const REAL_ADDRESS = '__real=';

let loaders: StableLoaders | null = null;

/** The playlist and fragment loaders for the engine's settings, made once. */
export function stableHlsLoaders(hls: HlsClass): StableLoaders {
  loaders ??= createLoaders(hls.DefaultConfig.loader as LoaderClass);
  return loaders;
}

/**
 * A playlist loader that has the stream's first playlist already and asks for everything else.
 * @param address as the engine is given it
 */
export function openedPlaylistLoader(
  { pLoader }: StableLoaders,
  address: string,
  { url, text }: OpenedPlaylist,
): StableLoaders['pLoader'] {
  let isGiven = false;
  return class extends (pLoader as unknown as LoaderClass) {
    private isOver = false;

    override load(
      context: LoaderContext,
      config: LoaderConfiguration,
      callbacks: LoaderCallbacks<LoaderContext>,
    ): void {
      if (isGiven || context.url !== address) {
        super.load(context, config, callbacks);
        return;
      }
      isGiven = true;
      const now = performance.now();
      this.stats.loading = { start: now, first: now, end: now };
      this.stats.loaded = this.stats.total = text.length;
      const data = stabiliseMediaPlaylist(text, url);
      queueMicrotask(() => {
        if (!this.isOver) callbacks.onSuccess({ url, data, code: 200 }, this.stats, context, null);
      });
    }

    override destroy(): void {
      this.isOver = true;
      super.destroy();
    }
  } as unknown as StableLoaders['pLoader'];
}

/** A playlist loader that hides which codecs the provider names: then the engine looks at the segments themselves. */
export function codecBlindPlaylistLoader({ pLoader }: StableLoaders): StableLoaders['pLoader'] {
  const hideCodecs = (text: string) => text.replaceAll('CODECS="', 'X-CODECS="');
  return editingLoader(pLoader as unknown as LoaderClass, hideCodecs) as unknown as StableLoaders['pLoader'];
}

/** Gives the engine another text than the one that came. */
function editingLoader(TextLoader: LoaderClass, edit: (text: string, url: string) => string): LoaderClass {
  return class extends TextLoader {
    override load(
      context: LoaderContext,
      config: LoaderConfiguration,
      callbacks: LoaderCallbacks<LoaderContext>,
    ): void {
      super.load(context, config, {
        ...callbacks,
        onSuccess(response, ...rest) {
          const { data } = response;
          if (typeof data === 'string') response.data = edit(data, response.url || context.url);
          callbacks.onSuccess(response, ...rest);
        },
      });
    }
  };
}

function createLoaders(DefaultLoader: LoaderClass): StableLoaders {
  class FragmentLoader extends DefaultLoader {
    override load(
      context: LoaderContext,
      config: LoaderConfiguration,
      callbacks: LoaderCallbacks<LoaderContext>,
    ): void {
      context.url = realAddress(context.url);
      super.load(context, config, callbacks);
    }
  }

  return {
    pLoader: editingLoader(DefaultLoader, stabiliseMediaPlaylist) as unknown as StableLoaders['pLoader'],
    fLoader: FragmentLoader as unknown as StableLoaders['fLoader'],
  };
}

/** The playlist with lasting segment addresses; a master playlist stays as it is. */
export function stabiliseMediaPlaylist(text: string, baseUrl: string): string {
  if (!text.includes('#EXTM3U') || text.includes('#EXT-X-STREAM-INF')) return text;
  let sequence = Number(/^\s*#EXT-X-MEDIA-SEQUENCE:(\d+)/m.exec(text)?.[1] ?? 0);
  return text
    .split('\n')
    .map((line) => {
      const address = line.trim();
      if (address === '' || address.startsWith('#')) return line;
      return `${SEGMENT_BASE}${sequence++}.ts?${REAL_ADDRESS}${encodeURIComponent(resolve(address, baseUrl))}`;
    })
    .join('\n');
}

export function realAddress(url: string): string {
  const at = url.indexOf(REAL_ADDRESS);
  return at < 0 ? url : decodeURIComponent(url.slice(at + REAL_ADDRESS.length));
}

function resolve(address: string, baseUrl: string): string {
  return (baseUrl && URL.parse(address, baseUrl)?.href) || address;
}
