/**
 * The constants that tune the application, the same in the page and in the background worker. What the
 * viewer can choose lives in the settings instead.
 *
 * Times are milliseconds unless the name or the comment says seconds; `_BYTES` are bytes.
 */

import { version } from '../../package.json';
import { DAY, HOUR, MINUTE } from './durations';
import { ENDPOINTS } from './endpoints';

type DeepReadonly<T> = T extends object ? { readonly [K in keyof T]: DeepReadonly<T[K]> } : T;

const KIB = 1024;
const MIB = 1024 * KIB;

const values = {
  APP_ID: 'com.orvuiptv.app',
  APP_NAME: 'Orvu IPTV',
  VERSION: version,
  /** Every key of the string store begins with this. */
  STORAGE_PREFIX: 'iptv_',
  /** A stored channel customisation of another version is ignored. */
  CHANNEL_CUSTOMIZATION_VERSION: 1,
  /** The television companion service. */
  SERVICE_ID: 'com.orvuiptv.app.service',
  SERVICE_HOST: '127.0.0.1',
  /** How long the cached channel list is good. */
  PLAYLIST_REFRESH_INTERVAL: 6 * HOUR,
  WORKER_IDLE_TERMINATION_MS: 1000,
  PLAYLIST_CACHE_WRITE_DELAY_MS: 1200,
  LIVE_GROUPS_PREWARM_DELAY_MS: 3000,
  CATALOG_WARM_DELAY_MS: 2 * MINUTE,
  /** Period of the guide refresh, and the age at which a cached guide is stale. */
  EPG_REFRESH_INTERVAL: 6 * HOUR,
  REMINDER_SCAN_INTERVAL: 30_000,

  PLAYER: {
    OSD_TIMEOUT: 7000,
    /** The pointer hides after this long without movement. */
    POINTER_IDLE_MS: 3000,
    /** Seconds that the HLS and DASH engines load ahead. */
    BUFFER_LENGTH: 30,
    MANIFEST_TIMEOUT: 5000,
    MANIFEST_MAX_BYTES: 256 * KIB,
    MPD_MAX_BYTES: MIB,
    /** How a natively played DASH source is declared: with the media-transport hint, or without. */
    DASH_SOURCE: 'mediaOption' as 'mediaOption' | 'bare',
    STREAM_MIME_CACHE_TTL: 7 * DAY,
    /** Typed channel digits count after this pause. */
    CHANNEL_NUMBER_TIMEOUT: 1200,
    /** Digits taken when no channel count bounds them. */
    CHANNEL_NUMBER_MAX_DIGITS: 4,
    /** Seconds of one seek step, unless the viewer chose another of `SEEK_STEPS`. */
    SEEK_STEP: 10,
    SEEK_STEPS: [10, 15, 30, 60],
    /** Seek presses closer than this count as one held key. */
    SEEK_HOLD_GAP_MS: 700,
    /** Held that long, a seek goes at least these seconds a press. */
    SEEK_HOLD_TIERS: [
      { afterMs: 1000, seconds: 30 },
      { afterMs: 4000, seconds: 60 },
    ],
    HLS_MAX_RECOVERIES: 3,
    STALL_POLL_MS: 2000,
    /** Polls without progress that make a stall. */
    STALL_FREEZE_TICKS: 5,
    STALL_MAX_RELOADS: 2,
    STARTUP_POLL_MS: 500,
    STARTUP_TIMEOUT: 15_000,
    /** Shorter buffering shows no indicator. */
    BUFFERING_DELAY_MS: 500,
    /** Between two automatic reopenings of a film, unless the viewer has sought since. */
    VOD_REOPEN_MIN_INTERVAL_MS: MINUTE,
    /** What a resume seek adds to `STARTUP_TIMEOUT`. */
    RESUME_SEEK_TIMEOUT: 45_000,
    /** Seconds: the smallest seekable window that counts as a live one. */
    DVR_MIN_WINDOW: 10,
    /** Seconds from the window's end that still count as live. */
    DVR_LIVE_EDGE: 10,
    /** Seconds before the window's end where "go live" lands. */
    DVR_GO_LIVE_PAD: 3,
    /** Seconds kept from the window's start, at most half the window. */
    DVR_OLDEST_PAD: 3,
    /** Seconds. */
    RESYNC_SEEK_BACK: 0.5,
    RESYNC_TIMEOUT: 8000,
    /** Seconds; offsets are multiples of it. */
    SUBTITLE_OFFSET_STEP: 0.25,
    /** Seconds, either way. */
    SUBTITLE_OFFSET_MAX: 60,
    SUBTITLE_SEARCH_TIMEOUT: 4000,
    SUBTITLE_SEARCH_CACHE_TTL: 5 * MINUTE,
    /** How long a provider that failed its search is left out. */
    SUBTITLE_PROVIDER_COOLDOWN: 10 * MINUTE,
    /** Seconds before an episode's end at which the next one is offered. */
    NEXT_EPISODE_SECS: 30,
    /** Period of saving the position in a film or episode. */
    VOD_CHECKPOINT_MS: 5000,
    /** Seconds. */
    UP_NEXT_COUNTDOWN: 10,
    /** Line and width (per cent) of a cue that names none. */
    SUBTITLE_DEFAULT_LINE: -3,
    SUBTITLE_DEFAULT_SIZE_PCT: 70,
    PREVIEW_THUMB_WIDTH: 320,
    PREVIEW_THUMB_HEIGHT: 180,
    PREVIEW_DECODE_TIMEOUT_MS: 4000,
    PREVIEW_JPEG_QUALITY: 0.7,
    PREVIEW_SPACING_S: 15,
    PREVIEW_MAX_FRAMES: 400,
    /** Previews are made first around the resume point: this far before it, and this far after. */
    PREVIEW_RESUME_BEFORE_S: 120,
    PREVIEW_RESUME_AFTER_S: 480,
    /** Titles whose previews stay in memory. */
    PREVIEW_STRIPS_KEPT: 3,
    /** The preview stays this long after the last seek step. */
    SCRUB_PREVIEW_MS: 1500,
    /** After a seek the position counts as the viewer's wish for this long. */
    SEEK_CONFIRM_MS: 3000,
  },

  EPG: {
    OFFSET_STEP_MINUTES: 15,
    /** Either way; a channel's correction relative to its source may reach twice this. */
    OFFSET_MAX_MINUTES: 720,
    /** A larger cached guide is thrown away. */
    MAX_RETAINED_PROGRAMMES: 120_000,
    /** Of those not yet ended. */
    MAX_PROGRAMMES_PER_CHANNEL: 36,
    RETAIN_PAST_DAYS: 1,
    /** For channels without an archive. */
    RECENT_PAST_HOURS: 2,
    MAX_DESCRIPTION_CHARS: 240,
    /** Also how long a cached guide is kept. */
    RETAIN_FUTURE_DAYS: 2,
    CACHE_BUDGET_SHARE: 0.2,
    CHANNEL_CHANGE_RELOAD_DELAY: 2000,
  },

  XTREAM: {
    CATALOG_TTL_MS: 6 * HOUR,
    ACCOUNT_MAX_BYTES: MIB,
    CATEGORY_MAX_BYTES: 2 * MIB,
    CATALOG_MAX_BYTES: 32 * MIB,
    /** A category of the catalogue index is built anew after this. */
    INDEX_TTL_MS: DAY,
    INDEX_CATEGORY_MAX_BYTES: 16 * MIB,
    GATE_CONCURRENCY: 3,
    GATE_GAP_MS: 120,
    /** Spacing of indexing requests; may grow to eight times this. */
    INDEX_GAP_MS: 2000,
    /** First and longest pause of a host that refused. */
    GATE_COOLDOWN_MS: 30_000,
    GATE_MAX_COOLDOWN_MS: 5 * MINUTE,
    INDEX_CONCURRENCY: 1,
    /** Limit for streaming a whole listing, and the wait before a failed one is tried again. */
    INDEX_WHOLE_MAX_MS: 10 * MINUTE,
    INDEX_WHOLE_RETRY_MS: 7 * DAY,
    /** Passes over the failed categories, and the waits before them. */
    INDEX_RETRY_ROUNDS: 3,
    INDEX_RETRY_WAIT_MS: 3000,
    INDEX_RETRY_MAX_WAIT_MS: 5 * MINUTE,
    /** Categories indexed in one go: in the background, and when the viewer asks. */
    INDEX_SLICE_BUDGET: 120,
    INDEX_FORCE_BUDGET: 250,
    INDEX_SLICE_INTERVAL_MS: 15 * MINUTE,
    /** A younger index isn't refreshed. */
    INDEX_REFRESH_SKIP_MS: HOUR,
    /** How long a host that refused is treated gently, and the spacing then; may grow to four times this. */
    INDEX_STRICT_MS: 7 * DAY,
    INDEX_STRICT_GAP_MS: 4000,
    INDEX_REFUSED_BACKOFF_MS: HOUR,
    /** A new index with a larger share of failed categories doesn't replace a stored one. */
    INDEX_MAX_FAILURE_RATE: 0.2,
    DETAIL_MAX_BYTES: 8 * MIB,
    RAIL_CATEGORIES: 6,
    RAIL_ITEMS: 20,
    VERSIONS_COLLAPSED_COUNT: 6,
    /** Seconds; an earlier position is no resume point. */
    RESUME_MIN_SECS: 15,
    /** Seconds before the end at which an episode or a film counts as finished, at most a tenth of it. */
    RESUME_FINISH_PAD: 120,
    MOVIE_FINISH_PAD: 300,
    SEARCH_INITIAL_RESULTS: 200,
    SEARCH_EXPANSION_FACTOR: 5,
    SEARCH_RESULT_CAP: 50_000,
    ARCHIVE_TTL_MS: 10 * MINUTE,
    /** For each account and kind. */
    WATCHLIST_MAX_ITEMS: 200,
    /** Watched that many seconds, or that share, a title enters the history. */
    HISTORY_MIN_SECS: 300,
    HISTORY_MIN_FRACTION: 0.1,
    HISTORY_MAX_ITEMS: 60,
  },

  TMDB: {
    BASE_URL: ENDPOINTS.tmdbUrl,
    /** The metadata server; empty turns off everything it serves. */
    PROXY_URL: ENDPOINTS.metadataUrl,
    TIMEOUT_MS: 8000,
    MAX_BYTES: 256 * KIB,
    CREDITS_MAX_BYTES: MIB,
    /** Titles looked up directly in one run. */
    LOOKUPS_PER_SESSION: 400,
    CONCURRENCY: 4,
    /** Titles looked up through the metadata server in one run. */
    PROXY_LOOKUPS_PER_SESSION: 50_000,
    /** Batches stop when this many titles are still pending. */
    PROXY_PENDING_STOP: 2000,
    PROXY_BATCH: 100,
    PROXY_CONCURRENCY: 3,
    PROXY_TIMEOUT_MS: 25_000,
    PROXY_MAX_BYTES: MIB,
    IMAGE_BASE: `${ENDPOINTS.tmdbImagesUrl}/t/p/w780`,
    POSTER_BASE: `${ENDPOINTS.tmdbImagesUrl}/t/p/w185`,
    /** For screens with two pixels or more to the point. */
    POSTER_BASE_2X: `${ENDPOINTS.tmdbImagesUrl}/t/p/w342`,
    PROFILE_BASE: `${ENDPOINTS.tmdbImagesUrl}/t/p/w185`,
    LOGO_BASE: `${ENDPOINTS.tmdbImagesUrl}/t/p/w500`,
    MIN_ROW_TITLES: 12,
    ROW_TITLE_CAP: 30,
    COLLECTION_ROWS: 2,
    COLLECTION_ROW_MIN_TITLES: 4,
    /** Collection rows take turns among this many. */
    COLLECTION_ROTATE_AMONG: 12,
    COLLECTION_PICKER_MAX: 100,
    COLLECTION_PICKER_MIN_TITLES: 3,
    POPULAR_TITLE_CAP: 50,
    IMDB_TITLE_CAP: 250,
    /**
     * Until the categories take the place of a home that is still being made: where a provider has no whole listing, its
     * categories are read one after another, which takes minutes.
     */
    HOME_PATIENCE_MS: 20_000,
    /** Between two wheel steps of the catalogue home, and the movement that makes one. */
    WHEEL_STEP_MS: 160,
    WHEEL_THRESHOLD_PX: 40,
    ROW_STRIDE_PX: 444,
    BECAUSE_YOU_WATCHED_ROWS: 2,
    /** History entries that shape recommendations. */
    TASTE_HISTORY_ITEMS: 20,
    PICKED_MIN_SOURCES: 3,
    SIMILAR_MIN_VOTES: 50,
    RECOMMENDED_MIN_VOTES: 10,
    UNRELEASED_AFTER_DAYS: 60,
  },

  CATCHUP: {
    /** Seconds; an earlier position isn't kept. */
    RESUME_MIN_SECS: 15,
    /** Seconds before the end at which a programme counts as finished. */
    FINISH_PAD: 30,
    /** How long progress is kept when the channel names no archive length. */
    FALLBACK_RETENTION_DAYS: 7,
    /** Of all channels together; the oldest make room. */
    MAX_PROGRESS_ENTRIES: 500,
    CHECKPOINT_INTERVAL: 30_000,
  },

  RECENTLY_WATCHED: {
    /** A channel counts as watched after playing this long. */
    LIVE_CONFIRM_MS: 5000,
    MAX_LIVE_ENTRIES: 30,
    MAX_VISIBLE_ITEMS: 50,
  },

  CHANNEL_HEALTH: {
    CONCURRENCY: 4,
    TIMEOUT_MS: 8000,
    MAX_PROBE_BYTES: 128 * KIB,
    MAX_MANIFEST_DEPTH: 2,
    /** In a row. */
    FAILURES_UNTIL_UNAVAILABLE: 2,
  },

  PAIRING: {
    /** The page a phone opens; the pairing code follows a "#". */
    SITE_URL: ENDPOINTS.pairingUrl,
    POLL_MS: 3000,
    TIMEOUT_MS: 8000,
  },

  REMINDER: {
    /** Characters of a programme's title and of a channel's name in a reminder. */
    TITLE_MAX: 40,
    CHANNEL_MAX: 24,
  },
};

export const CONFIG: DeepReadonly<typeof values> = values;
