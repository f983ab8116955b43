/**
 * Addresses and keys of outside services, read from the environment when the application is built.
 * An empty one turns its feature off; only public services have a default.
 */

declare global {
  interface ImportMetaEnv {
    readonly ORVU_METADATA_URL?: string;
    readonly ORVU_PAIRING_URL?: string;
    readonly ORVU_REPORT_URL?: string;
    readonly ORVU_DEMO_USER?: string;
    readonly ORVU_DEMO_PASSWORD?: string;
    readonly ORVU_TMDB_URL?: string;
    readonly ORVU_TMDB_IMAGES_URL?: string;
    readonly ORVU_TRAILER_URL?: string;
    readonly ORVU_SUBTITLES_URL?: string;
    readonly ORVU_SUBTITLES_KEY?: string;
  }
  interface ImportMeta {
    readonly env: ImportMetaEnv;
  }
}

export interface Endpoints {
  /** Base address of the metadata server, without a slash at its end. */
  readonly metadataUrl: string;
  /** The page a phone opens to send a source. */
  readonly pairingUrl: string;
  /** Where crash reports go: scheme://key@host/project. */
  readonly reportUrl: string;
  /** Account of the metadata server's sample provider. */
  readonly demoUser: string;
  readonly demoPassword: string;
  readonly tmdbUrl: string;
  readonly tmdbImagesUrl: string;
  /** The player for trailers, the only foreign page that may stand in ours. */
  readonly trailerUrl: string;
  readonly subtitlesUrl: string;
  readonly subtitlesKey: string;
}

export const ENDPOINTS: Endpoints = {
  metadataUrl: address(import.meta.env.ORVU_METADATA_URL),
  pairingUrl: address(import.meta.env.ORVU_PAIRING_URL),
  reportUrl: address(import.meta.env.ORVU_REPORT_URL),
  demoUser: import.meta.env.ORVU_DEMO_USER ?? '',
  demoPassword: import.meta.env.ORVU_DEMO_PASSWORD ?? '',
  tmdbUrl: address(import.meta.env.ORVU_TMDB_URL, 'https://api.themoviedb.org/3'),
  tmdbImagesUrl: address(import.meta.env.ORVU_TMDB_IMAGES_URL, 'https://image.tmdb.org'),
  trailerUrl: address(import.meta.env.ORVU_TRAILER_URL, 'https://www.youtube-nocookie.com'),
  subtitlesUrl: address(import.meta.env.ORVU_SUBTITLES_URL, 'https://api.opensubtitles.com/api/v1'),
  subtitlesKey: import.meta.env.ORVU_SUBTITLES_KEY ?? '',
};

function address(value: string | undefined, fallback = ''): string {
  return (value?.trim() || fallback).replace(/\/+$/, '');
}
