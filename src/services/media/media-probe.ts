/** The container facts of a remote film: picture size, codecs, frame rate. */

export interface MediaProbeResult {
  videoCodec: string;
  audioCodec: string;
  width: number;
  height: number;
  fps: number;
  hdr: string;
}

/** Files are not read yet, so nothing is ever remembered: null, as for a container that can't be read. */
export async function probeMedia(
  _url: string,
  _cacheKey: string,
  _options: { network: boolean },
): Promise<MediaProbeResult | null> {
  return null;
}
