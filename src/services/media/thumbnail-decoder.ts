/** Turns one encoded keyframe into a small JPEG picture, with the browser's own video decoder. */

import { CONFIG } from '../../config/config';
import { CodedError } from '../coded-error';
import { createLogger } from '../log/logger';
import { H264, HEVC, type KeyframePicture } from './keyframe-index';

/**
 * A configuration is remembered as failed after 'decode_failed' or a failed support check;
 * 'timeout', 'aborted' and 'unavailable' leave it free for another try.
 */
export type PreviewDecodeErrorCode = 'unavailable' | 'aborted' | 'unsupported' | 'timeout' | 'decode_failed';

export class PreviewDecodeError extends CodedError<PreviewDecodeErrorCode> {
  override readonly name = 'PreviewDecodeError';
}

export interface PreviewThumbnail {
  /**
   * Taken from the keyframe, since the decoder is given 0 as the time of every chunk.
   */
  timestampSeconds: number;
  width: number;
  height: number;
  /** The JPEG as a data URL: nothing has to be released. */
  objectUrl: string;
}

export interface ThumbnailSettings {
  width: number;
  height: number;
  /**
   * Covers the decoding only; the support query before it has no limit here.
   */
  timeoutMs: number;
  quality: number;
  createSurface: () => HTMLCanvasElement;
}

const { PREVIEW_THUMB_WIDTH, PREVIEW_THUMB_HEIGHT, PREVIEW_DECODE_TIMEOUT_MS, PREVIEW_JPEG_QUALITY } =
  CONFIG.PLAYER;

const DEFAULTS: ThumbnailSettings = {
  width: PREVIEW_THUMB_WIDTH,
  height: PREVIEW_THUMB_HEIGHT,
  timeoutMs: PREVIEW_DECODE_TIMEOUT_MS,
  quality: PREVIEW_JPEG_QUALITY,
  createSurface: () => document.createElement('canvas'),
};

const log = createLogger('PreviewDec');

/** Browsers have one only for pages from a secure origin. */
export function canDecodeThumbnails(): boolean {
  // `typeof` also works where the global doesn't exist; naming it directly would throw a
  // ReferenceError.
  return typeof VideoDecoder !== 'undefined' && typeof VideoDecoder.isConfigSupported === 'function';
}

/** Decodes one picture at a time; wait for each before the next. */
export class ThumbnailDecoder {
  /** Configurations that didn't work out: their pictures fail at once. */
  private readonly failed = new Set<string>();
  private readonly settings: ThumbnailSettings;
  /**
   * Set only while a picture is being decoded, so that `dispose` can close it midway.
   */
  private decoder: VideoDecoder | null = null;
  private disposed = false;

  constructor(settings: Partial<ThumbnailSettings> = {}) {
    // A key that is present but undefined still replaces its default.
    this.settings = { ...DEFAULTS, ...settings };
  }

  async decode(
    picture: KeyframePicture,
    { signal }: { signal?: AbortSignal } = {},
  ): Promise<PreviewThumbnail> {
    this.throwIfEnded(signal);
    if (!canDecodeThumbnails()) throw new PreviewDecodeError('unavailable', 'There is no video decoder');
    const found = decoderConfigFor(picture);
    if (!found) throw new PreviewDecodeError('unsupported', `No config for ${picture.codecId}`);
    const { key, config } = found;
    if (this.failed.has(key)) throw new PreviewDecodeError('unsupported', `Previously failed: ${key}`);
    await this.requireSupport(key, config);
    // Asked again because the caller may have left during the support query. `decodeOne` relies on
    // it: a listener added to a signal that is already aborted never fires.
    this.throwIfEnded(signal);
    const { width, height } = this.settings;
    const objectUrl = await this.decodeOne(key, config, picture.data, signal);
    return { timestampSeconds: picture.timestampSeconds, width, height, objectUrl };
  }

  dispose(): void {
    this.disposed = true;
    this.closeDecoder();
  }

  private throwIfEnded(signal: AbortSignal | undefined): void {
    if (this.disposed) throw new PreviewDecodeError('aborted', 'Decoder disposed');
    if (signal?.aborted) throw new PreviewDecodeError('aborted', 'Decode was cancelled');
  }

  /**
   * Both a plain no and a query that throws put the key among the failed ones, so later pictures
   * with it fail before the browser is asked.
   */
  private async requireSupport(key: string, config: VideoDecoderConfig): Promise<void> {
    let problem: string | null = null;
    try {
      const { supported } = await VideoDecoder.isConfigSupported(config);
      if (!supported) problem = `Decoder rejects ${key}`;
    } catch (error) {
      log.warn('Config support query failed', key, error);
      problem = 'Config support query failed';
    }
    if (problem === null) return;
    this.failed.add(key);
    throw new PreviewDecodeError('unsupported', problem);
  }

  private async decodeOne(
    key: string,
    config: VideoDecoderConfig,
    data: Uint8Array<ArrayBuffer>,
    signal: AbortSignal | undefined,
  ): Promise<string> {
    // A second call during a running one would close the first one's decoder here, hence one
    // picture at a time.
    this.closeDecoder();
    const { width, height, quality, timeoutMs } = this.settings;
    const surface = this.settings.createSurface();
    const limit = AbortSignal.timeout(timeoutMs);
    let settled = false;
    let cancel = () => {};
    try {
      // Whatever comes first decides: a picture, an error, the time limit or the caller.
      return await new Promise<string>((resolve, reject) => {
        // Only 'decode_failed' speaks against the configuration. A PreviewDecodeError from
        // `frameToJpeg` keeps its own code, so a missing canvas context doesn't rule the codec
        // out.
        const fail = (error: unknown) => {
          if (settled) return;
          const failure =
            error instanceof PreviewDecodeError
              ? error
              : new PreviewDecodeError('decode_failed', messageOf(error));
          if (failure.code === 'decode_failed') this.failed.add(key);
          reject(failure);
        };
        // The time limit and the caller reject directly instead of through `fail`, so a slow or
        // unwanted picture doesn't mark its configuration as failed.
        limit.onabort = () =>
          reject(new PreviewDecodeError('timeout', `Decode timed out after ${timeoutMs}ms`));
        cancel = () => reject(new PreviewDecodeError('aborted', 'Decode was cancelled'));
        signal?.addEventListener('abort', cancel);
        const decoder = new VideoDecoder({
          output: (frame) => {
            try {
              if (!settled) resolve(frameToJpeg(frame, surface, width, height, quality));
            } catch (error) {
              fail(error);
            } finally {
              frame.close(); // also a late one: hundreds of them would fill the memory
            }
          },
          error: (error) => {
            log.warn('Decoder failed', key, error);
            fail(error);
          },
        });
        // Stored before `configure`, which may throw, so that the decoder is closed in that case
        // too.
        this.decoder = decoder;
        try {
          decoder.configure(config);
          decoder.decode(new EncodedVideoChunk({ type: 'key', timestamp: 0, data }));
          // `flush` resolves after all pictures have been put out. If one came, the promise is
          // already decided and this `fail` changes nothing; if none came, it is the only thing
          // that ends the wait before the time limit.
          decoder.flush().then(() => fail(new Error('The decoder gave no picture')), fail);
        } catch (error) {
          fail(error);
        }
      });
    } finally {
      // Has to be set before the decoder closes: closing rejects a pending `flush`, and `fail`
      // would then record the configuration as failed after a mere timeout or cancellation.
      settled = true;
      limit.onabort = null;
      signal?.removeEventListener('abort', cancel); // it outlives hundreds of pictures, and would keep them all
      this.closeDecoder();
    }
  }

  /**
   * A decoder closes itself after an error, and closing it a second time would throw.
   */
  private closeDecoder(): void {
    if (this.decoder && this.decoder.state !== 'closed') this.decoder.close();
    this.decoder = null;
  }
}

/** What the decoder has to know of the picture's track; null when the file doesn't say enough. */
export function decoderConfigFor({
  codecId,
  codecPrivate,
  width,
  height,
}: Pick<KeyframePicture, 'codecId' | 'codecPrivate' | 'width' | 'height'>): {
  key: string;
  config: VideoDecoderConfig;
} | null {
  // Without `codecPrivate` the setup is empty, which is too short for `codecName`, so the result
  // is null.
  const setup = codecPrivate?.slice() ?? new Uint8Array();
  const named = codecName(codecId.toUpperCase(), setup);
  if (!named) return null;
  const config: VideoDecoderConfig = {
    codec: named.codec,
    description: setup,
    ...(width > 0 && height > 0 ? { codedWidth: width, codedHeight: height } : {}),
    optimizeForLatency: true,
    hardwareAcceleration: 'prefer-software',
  };
  // The key leaves out size and setup bytes: one failure rules out every later picture with the
  // same codec string, in this decoder object.
  return { key: `${named.family}:${named.codec}`, config };
}

/** Fails when nothing was drawn. The picture fills the whole thumbnail, whatever its shape. */
export function frameToJpeg(
  frame: CanvasImageSource,
  surface: HTMLCanvasElement,
  width: number,
  height: number,
  quality: number,
): string {
  // Setting the size also clears the canvas, so the corner test below can't see pixels of an
  // earlier picture.
  surface.width = width;
  surface.height = height;
  const context = surface.getContext('2d', { willReadFrequently: true });
  if (!context) throw new PreviewDecodeError('unavailable', '2D canvas context unavailable');
  context.drawImage(frame, 0, 0, width, height);
  // Looks at no more than 8 by 8 pixels, four values each. A drawn black picture passes, because
  // its alpha values are 255; only untouched, transparent pixels are all zero.
  const corner = context.getImageData(0, 0, Math.min(8, width), Math.min(8, height)).data;
  if (corner.every((value) => value === 0)) {
    throw new PreviewDecodeError('decode_failed', 'Decoded frame was blank');
  }
  return surface.toDataURL('image/jpeg', quality);
}

/** The codec's full name, out of the decoder configuration record that the file holds. */
function codecName(codecId: string, setup: Uint8Array): { family: string; codec: string } | null {
  // Bytes 1 to 3 become six hex digits: 0x64, 0x00, 0x28 give "avc1.640028". The padding keeps
  // 0x00 as two digits.
  if (codecId === H264 && setup.length >= 4) {
    const profile = Array.from(setup.subarray(1, 4), (byte) => byte.toString(16).padStart(2, '0'));
    return { family: 'avc', codec: `avc1.${profile.join('').toUpperCase()}` };
  }
  if (codecId === HEVC && setup.length >= 13) {
    // The mask keeps the low five bits of byte 1, and byte 12 is written in decimal: 0x21 and 93
    // give "hvc1.1.6.L93.B0". The other parts are fixed, whatever the record says.
    return { family: 'hevc', codec: `hvc1.${setup[1]! & 31}.6.L${setup[12]}.B0` };
  }
  return null;
}

/**
 * An Error with an empty message gets the general text too, as does anything thrown that isn't an
 * Error.
 */
function messageOf(error: unknown): string {
  return (error instanceof Error && error.message) || 'The decoder failed';
}
