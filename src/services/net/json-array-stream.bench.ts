import { test } from 'vitest';
import { compare } from '../../../tests/bench/compare';
import { JsonArrayStreamSplitter } from './json-array-stream';

const PIECE = 65_536;

/** As a provider lists them: 100 MB in all. */
const films = JSON.stringify(
  Array.from({ length: 200_000 }, (_, index) => ({
    ...{ num: index, name: `EN - The Long Tide ${index} (20${index % 90})`, stream_type: 'movie' },
    ...{ stream_id: 2000 + index, stream_icon: `https://pictures.example/t/p/w600/${index}a7Gq4K.jpg` },
    ...{ rating: '7.1', rating_5based: 3.6, tmdb: String(50_000 + index), trailer: 'dQw4w9WgXcQ' },
    plot: 'A letter arrives forty years late, and a small town on the coast has to remember \\"it\\". '.repeat(
      2,
    ),
    ...{ added: '1700000000', is_adult: 0, category_id: String(index % 300), category_ids: [index % 300] },
    ...{ container_extension: 'mkv', custom_sid: null, direct_source: '' },
  })),
);

test('reading 200,000 films', () =>
  compare(
    {
      'JSON.parse': () => JSON.parse(films),
      'as a stream': () => {
        let count = 0;
        const splitter = new JsonArrayStreamSplitter(() => count++);
        for (let start = 0; start < films.length; start += PIECE) {
          splitter.push(films.slice(start, start + PIECE));
        }
        splitter.end();
        if (count !== 200_000) throw new Error(`${count} films`);
      },
    },
    { rounds: 5, atMost: { 'as a stream': 3 } },
  ));
