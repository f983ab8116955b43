/*
 * Compares decoding a large playlist with decoding and parsing it, so that the cost of the parser
 * itself shows. Both runs read the same prepared pieces, which keeps building the text out of the
 * measurement.
 */
import { expect, test } from 'vitest';
import { channelNames } from '../../../tests/bench/channel-names';
import { compare } from '../../../tests/bench/compare';
import { M3UParser } from './m3u-parser';
import { BomTextDecoder } from './playlist-text';

const ENTRIES = 200_000;
const PIECE_BYTES = 64 * 1024;

/** 40 MB, as a download brings them. */
function playlistPieces(): Uint8Array[] {
  const entries = channelNames(ENTRIES).map(
    (name, i) =>
      `#EXTINF:-1 tvg-id="channel${i}.example" tvg-name="${name}" tvg-logo="http://pictures.example/${i}.png"` +
      ` group-title="Group ${Math.floor(i / 300)}",${name}\nhttp://tv.example:8080/alice/secret/${i}.ts\n`,
  );
  const bytes = new TextEncoder().encode(`#EXTM3U\n${entries.join('')}`);
  const count = Math.ceil(bytes.length / PIECE_BYTES);
  // The pieces are views of one buffer, cut without regard to lines; the last one may be shorter.
  return Array.from({ length: count }, (_, i) => bytes.subarray(i * PIECE_BYTES, (i + 1) * PIECE_BYTES));
}

test('reading a playlist of 200,000 entries', async () => {
  const pieces = playlistPieces();
  const decode = (consume: (text: string) => void) => {
    const decoder = new BomTextDecoder(consume);
    for (const piece of pieces) decoder.write(piece);
    decoder.finish();
  };
  const parse = () => {
    let channels = 0;
    const parser = new M3UParser('', {
      channelBatchSize: 512,
      // Batches are counted and let go, so 200,000 channels don't pile up here.
      onChannelBatch: ({ length }) => {
        channels += length;
      },
    });
    decode((text) => parser.write(text));
    // Needed for the count: 200,000 is 390 batches of 512 and 320 channels more, which are handed
    // over at the end.
    parser.finish();
    return channels;
  };
  expect(parse()).toBe(ENTRIES);
  await compare(
    { 'only decoding its bytes': () => decode(() => {}), parsing: parse },
    { atMost: { parsing: 6 } },
  );
});
