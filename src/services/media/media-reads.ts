/** Background reads of media files (headers, hashes, previews) share a provider's few connections with playback. */

/** Settles once no read is waiting or running; there are none yet. */
export async function whenMediaReadsIdle(): Promise<void> {}
