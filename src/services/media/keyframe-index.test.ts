import { expect, test } from 'vitest';
import { provider } from '../../../tests/provider/in-pages';
import { element, matroska, type TrackBlock } from '../../../tests/provider/matroska-writer';
import { mkvKeyframeIndex } from './keyframe-index';
import { createRangeReader, type RangeReader } from './range-reader';
import { decoderConfigFor, ThumbnailDecoder } from './thumbnail-decoder';

const videoTrack = (codec: string, ...more: Uint8Array[]) =>
  element(0xae, element(0xd7, 1), element(0x83, 1), element(0x86, codec), ...more);

const H264_TRACK = videoTrack('V_MPEG4/ISO/AVC', element(0xe0, element(0xb0, 640), element(0xba, 360)));

/** A keyframe every two seconds: its number, again and again. */
const keyframe = (number: number, size = 100): TrackBlock => ({
  ...{ track: 1, time: number * 2000, keyframe: true },
  data: new Uint8Array(size).fill(number),
});

function film(blocks: TrackBlock[], track = H264_TRACK) {
  const file = matroska({ tracks: [track], blocks, padding: 1000 });
  const reads: number[] = [];
  const reader: RangeReader = {
    size: async () => file.length,
    async read(start, length) {
      reads.push(length);
      return file.slice(start, start + length);
    },
  };
  return { reader, reads, file };
}

test('the keyframe at or before a time; before the first one, the first', async () => {
  const { reader } = film([keyframe(1), keyframe(2), keyframe(3)]);
  const index = await mkvKeyframeIndex(reader);
  expect([index.lastCueSeconds, index.video.width]).toEqual([6, 640]);
  for (const [seconds, number] of [
    [0, 1],
    [2, 1],
    [3.999, 1],
    [4, 2],
    [100, 3],
  ] as const) {
    const { data, timestampSeconds } = await index.getFrame(seconds);
    expect([seconds, data[0], timestampSeconds]).toEqual([seconds, number, number * 2]);
  }
});

test('a place without a keyframe is passed over, a large picture takes a second read', async () => {
  const { reader, reads, file } = film([keyframe(1, 500_000), keyframe(2)]);
  const index = await mkvKeyframeIndex(reader);
  reads.length = 0;
  const { data } = await index.getFrame(2);
  expect(data).toHaveLength(500_000);
  expect(reads).toHaveLength(2);
  file[file.lastIndexOf(2, file.length - 1000) - 100] = 0; // its keyframe mark
  expect((await index.getFrame(4)).timestampSeconds).toBe(2);
});

test.each([
  ['another codec', videoTrack('V_VP9'), 100, 'unsupported_codec'],
  ['compressed pictures', videoTrack('V_MPEG4/ISO/AVC', element(0x6d80, 0)), 100, 'encrypted'],
  ['a picture of more than 2 MiB', H264_TRACK, 2_100_000, 'too_large'],
  ['no video', element(0xae, element(0xd7, 1), element(0x83, 2)), 100, 'no_video'],
])('a film with %s gives no pictures', async (_name, track, size, code) => {
  const { reader } = film([keyframe(1, size)], track);
  const picture = mkvKeyframeIndex(reader).then((index) => index.getFrame(0));
  await expect(picture).rejects.toMatchObject({ code });
});

test('the decoder learns the codec from the file', () => {
  const nameOf = (codecId: string, ...setup: number[]) =>
    decoderConfigFor({ codecId, codecPrivate: new Uint8Array(setup), width: 0, height: 0 })?.key;
  expect(nameOf('V_MPEG4/ISO/AVC', 1, 0x64, 0, 0x28)).toBe('avc:avc1.640028');
  expect(nameOf('V_MPEG4/ISO/AVC', 1, 0x64, 0)).toBeUndefined();
  expect(nameOf('V_MPEGH/ISO/HEVC', 1, 0x21, ...Array(10).fill(0), 120)).toBe('hevc:hvc1.1.6.L120.B0');
  expect(nameOf('V_VP9', 1, 2, 3, 4)).toBeUndefined();
});

test('a damaged picture fails, the next of its kind at once, and none after the end', async () => {
  const index = await mkvKeyframeIndex(createRangeReader(`${provider}/media/film.mkv`));
  const picture = await index.getFrame(61);
  const decoder = new ThumbnailDecoder();
  expect(await decoder.decode(picture)).toMatchObject({
    width: 320,
    timestampSeconds: expect.closeTo(60, 0),
  });
  const damaged = { ...picture, data: picture.data.slice().fill(7) };
  await expect(decoder.decode(damaged)).rejects.toMatchObject({ code: 'decode_failed' });
  await expect(decoder.decode(picture)).rejects.toThrow('Previously failed');
  decoder.dispose();
  await expect(decoder.decode(picture)).rejects.toMatchObject({ code: 'aborted' });

  const hasty = new ThumbnailDecoder({ timeoutMs: 0 });
  await expect(hasty.decode(picture)).rejects.toMatchObject({ code: 'timeout' });
  await expect(hasty.decode(picture)).rejects.toMatchObject({ code: 'timeout' }); // and so tried again
});
