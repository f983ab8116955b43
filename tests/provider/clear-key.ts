/**
 * Encrypts MP4 fragments the way protected channels are sent (the "cenc" scheme: AES in counter mode), with a
 * key that the playlist names.
 */

import { createCipheriv } from 'node:crypto';
import { type Box, findBox, parseBoxes, writeBoxes } from './mp4-boxes.ts';

export interface ContentKey {
  /** 32 hexadecimal digits each. */
  id: string;
  key: string;
}

/** Clear bytes at the start of each part of a picture: players read its headers before they decrypt. */
const CLEAR_HEAD = 64;
const CIPHER_BLOCK = 16;
const IV_BYTES = 8;
/** Slices of a picture; all other parts stay clear. */
const PICTURE_SLICES = [1, 5];

interface Range {
  clear: number;
  secret: number;
}

/** Announces the key in the track's header. */
export function protectHeader(header: Buffer, { id }: ContentKey): Buffer {
  const boxes = parseBoxes(header);
  const entry = findBox(boxes, 'moov/trak/mdia/minf/stbl/stsd').children?.[0];
  if (!entry?.children) throw new Error('No picture or sound to protect');
  const scheme = Buffer.from('00000000' + '63656e63' + '00010000', 'hex');
  const defaults = Buffer.from(`00000000${'0000'}01${'08'}${id}`, 'hex');
  entry.children.push({
    type: 'sinf',
    content: Buffer.alloc(0),
    children: [
      { type: 'frma', content: Buffer.from(entry.type, 'latin1') },
      { type: 'schm', content: scheme },
      { type: 'schi', content: Buffer.alloc(0), children: [{ type: 'tenc', content: defaults }] },
    ],
  });
  entry.type = entry.type === 'avc1' ? 'encv' : 'enca';
  return writeBoxes(boxes);
}

/** Encrypts one fragment of a single track. `number` must differ between fragments. */
export function encryptFragment(
  fragment: Buffer,
  { key }: ContentKey,
  number: number,
  isVideo: boolean,
): Buffer {
  const boxes = parseBoxes(fragment);
  const media = Buffer.from(findBox(boxes, 'mdat').content);
  const samples: { iv: Buffer; ranges: Range[] }[] = [];
  let at = 0;
  for (const size of sampleSizes(findBox(boxes, 'moof/traf/trun').content)) {
    const iv = Buffer.alloc(IV_BYTES);
    iv.writeUInt32BE(number);
    iv.writeUInt32BE(samples.length, 4);
    const sample = media.subarray(at, at + size);
    const ranges = isVideo ? pictureRanges(sample) : [];
    encrypt(sample, Buffer.from(key, 'hex'), iv, ranges.length > 0 ? ranges : [{ clear: 0, secret: size }]);
    samples.push({ iv, ranges });
    at += size;
  }
  findBox(boxes, 'mdat').content = media;
  describe(findBox(boxes, 'moof'), samples, isVideo);
  return writeBoxes(boxes);
}

/** From a track run whose samples all name their size. */
function sampleSizes(trun: Buffer): number[] {
  const flags = trun.readUInt32BE(0);
  const fields = [0x100, 0x200, 0x400, 0x800].filter((flag) => flags & flag);
  const first = 8 + (flags & 1 ? 4 : 0) + (flags & 4 ? 4 : 0);
  return Array.from({ length: trun.readUInt32BE(4) }, (_, index) =>
    trun.readUInt32BE(first + (index * fields.length + fields.indexOf(0x200)) * 4),
  );
}

/** Where a picture is clear and where secret. */
function pictureRanges(sample: Buffer): Range[] {
  const ranges: Range[] = [];
  for (let at = 0; at < sample.length; ) {
    const length = 4 + sample.readUInt32BE(at);
    const isSlice = PICTURE_SLICES.includes(sample[at + 4]! & 0x1f);
    const room = isSlice ? Math.max(0, length - CLEAR_HEAD) : 0;
    const secret = room - (room % CIPHER_BLOCK);
    ranges.push({ clear: length - secret, secret });
    at += length;
  }
  return ranges;
}

function encrypt(sample: Buffer, key: Buffer, iv: Buffer, ranges: Range[]): void {
  const cipher = createCipheriv('aes-128-ctr', key, Buffer.concat([iv, Buffer.alloc(IV_BYTES)]));
  let at = 0;
  for (const { clear, secret } of ranges) {
    const part = sample.subarray(at + clear, at + clear + secret);
    part.set(cipher.update(part));
    at += clear + secret;
  }
}

/** Adds what a player needs to decrypt the samples, and moves the pointer to them. */
function describe(moof: Box, samples: { iv: Buffer; ranges: Range[] }[], isVideo: boolean): void {
  const entries = samples.map(({ iv, ranges }) => {
    const parts = Buffer.alloc(isVideo ? 2 + ranges.length * 6 : 0);
    if (isVideo) parts.writeUInt16BE(ranges.length);
    for (const [index, { clear, secret }] of ranges.entries()) {
      parts.writeUInt16BE(clear, 2 + index * 6);
      parts.writeUInt32BE(secret, 4 + index * 6);
    }
    return Buffer.concat([iv, parts]);
  });
  const sizes = Buffer.alloc(9 + entries.length);
  sizes.writeUInt32BE(entries.length, 5);
  for (const [index, entry] of entries.entries()) sizes[9 + index] = entry.length;
  const place = Buffer.alloc(12);
  place.writeUInt32BE(1, 4);
  const list = Buffer.alloc(8);
  list.writeUInt32BE(isVideo ? 2 : 0);
  list.writeUInt32BE(entries.length, 4);

  const traf = findBox([moof], 'moof/traf');
  traf.children?.push(
    { type: 'saiz', content: sizes },
    { type: 'saio', content: place },
    { type: 'senc', content: Buffer.concat([list, ...entries]) },
  );
  // The list stands at the very end of the header, and the samples follow after the next box's head.
  const size = writeBoxes([moof]).length;
  place.writeUInt32BE(size - Buffer.concat(entries).length, 8);
  const trun = findBox([moof], 'moof/traf/trun');
  trun.content = Buffer.from(trun.content);
  trun.content.writeInt32BE(size + 8, 8);
}
