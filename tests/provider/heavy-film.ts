/** The sample film again, as heavy as a real one and with many more subtitle lines. */

import { readFileSync } from 'node:fs';
import { element, matroska, subtitleTrack, type TrackBlock } from './matroska-writer.ts';

const HEAVY_FILM_LINES = 200;

/**
 * Each line starts 200 ms into its slot of 1800 ms and lasts 1400 ms, so two lines never overlap:
 * the third stands from 3800 to 5200. The 200 slots together span 360 seconds.
 */
const LINE_MS = 1800;
const LINE_TRACK = 9;

/**
 * Holds just the last size made; asking for another size builds the film anew and replaces it.
 */
let made: { megabytes: number; bytes: Uint8Array } | null = null;

export function heavyFilm(megabytes: number): Uint8Array {
  if (made?.megabytes === megabytes) return made.bytes;
  const { tracks, blocks: film } = readFilm(readFileSync(new URL('../media/film.mkv', import.meta.url)));
  const lines = Array.from({ length: HEAVY_FILM_LINES }, (_, line): TrackBlock => {
    const data = Buffer.from(`Line ${line + 1} of ${HEAVY_FILM_LINES}`);
    return { track: LINE_TRACK, time: line * LINE_MS + 200, duration: LINE_MS - 400, data };
  });
  // Between pictures, which keep their order.
  const blocks = film.flatMap((block) => {
    // Takes out the lines that start no later than this block, so each is written once. A block at
    // 2000 ms gets the lines at 200 and 2000 before it; -1 means that all the lines left are due.
    const due = lines.findIndex(({ time }) => time > block.time);
    return [...lines.splice(0, due < 0 ? lines.length : due), block];
  });
  const padding = Math.floor((megabytes * 1_000_000) / blocks.length);
  const english = subtitleTrack(LINE_TRACK, 'S_TEXT/UTF8', 'eng', element(0x536e, 'English'));
  made = { megabytes, bytes: matroska({ tracks: [...tracks, english], blocks, padding }) };
  return made.bytes;
}

/** Picture and first sound track of the committed file. */
function readFilm(film: Buffer): { tracks: Uint8Array[]; blocks: TrackBlock[] } {
  const tracks: Uint8Array[] = [];
  const blocks: TrackBlock[] = [];
  const addBlock = (content: Buffer, clusterTime: number, isSimple: boolean) => {
    // A track number below 127 takes one byte, whose top bit only marks its length. Two bytes of
    // signed time relative to the cluster and one of flags follow, so the data begins at byte 4.
    const track = content[0]! & 0x7f;
    if (track > 2) return;
    const time = clusterTime + content.readInt16BE(1);
    // The top flag bit means a keyframe in a simple block only. Sound is left out, or each of its
    // blocks would get an entry in the index.
    const keyframe = track === 1 && isSimple && (content[3]! & 0x80) !== 0;
    blocks.push({ track, time, keyframe, data: content.subarray(4) });
  };
  const segment = elementsOf(film).find(({ id }) => id === 0x18538067);
  for (const { id, content } of elementsOf(segment!.content)) {
    if (id === 0x1654ae6b) {
      const entries = elementsOf(content).filter((entry) => entry.id === 0xae);
      tracks.push(...entries.slice(0, 2).map((track) => element(track.id, track.content)));
    }
    if (id !== 0x1f43b675) continue;
    let clusterTime = 0;
    for (const part of elementsOf(content)) {
      if (part.id === 0xe7) clusterTime = part.content.readUIntBE(0, part.content.length);
      else if (part.id === 0xa3) addBlock(part.content, clusterTime, true);
      else if (part.id === 0xa0) addBlock(elementsOf(part.content)[0]!.content, clusterTime, false);
    }
  }
  return { tracks, blocks };
}

function elementsOf(bytes: Buffer): { id: number; content: Buffer }[] {
  const elements = [];
  for (let at = 0; at < bytes.length; ) {
    // The leading zero bits of the first byte tell the length: 0x1a has three, so clz32 gives 27
    // and the id takes 4 bytes. Ids keep these marker bits, sizes lose them below.
    const idLength = Math.clz32(bytes[at]!) - 23;
    const sizeAt = at + idLength;
    const sizeLength = Math.clz32(bytes[sizeAt]!) - 23;
    const marker = 1 << (8 - sizeLength);
    let size = bytes[sizeAt]! - marker;
    for (let i = 1; i < sizeLength; i++) size = size * 256 + bytes[sizeAt + i]!;
    const start = sizeAt + sizeLength;
    elements.push({ id: bytes.readUIntBE(at, idLength), content: bytes.subarray(start, start + size) });
    at = start + size;
  }
  return elements;
}
