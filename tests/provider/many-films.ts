/** A catalogue as large as the largest providers have, made up while it is sent: about 500 bytes a film. */

import { categoryRow } from './xtream-api.ts';

const ADJECTIVES =
  'Silent Crooked Golden Last Hidden Paper Northern Burning Borrowed Little Broken Distant'.split(' ');
const NOUNS =
  'Harbour Orchard Compass Winter Signal Feather Kingdom Letter Engine River Lantern Mirror Garden'.split(
    ' ',
  );
const PLACES = 'Alder Bay, Vandrey, Port Selby, Tessaly, Brenn, Pellworth, Saint Orrin'.split(', ');
/**
 * Must stay five long, since filmRow makes five copies of a title, one for each code.
 */
const CODES = ['EN', '4K-EN', 'DE', 'FR', 'ES'];
/**
 * A multiple of five, so that a film's code agrees with the one in its category's name: film 121
 * (index 120) is EN and falls in category 1, which is EN too.
 */
const CATEGORIES = 120;
const ROWS_IN_A_PIECE = 500;

export function manyCategories(): unknown[] {
  return Array.from({ length: CATEGORIES }, (_, index) =>
    categoryRow({
      id: String(index + 1),
      name: `${CODES[index % 5]} | ${NOUNS[index % NOUNS.length]} ${index + 1}`,
    }),
  );
}

/**
 * Yields one JSON array in pieces that are valid only when joined. The count is taken before the
 * filter: 1200 films with category '1' give 10 rows.
 */
export async function* manyFilmRows(count: number, category: string | null): AsyncGenerator<Uint8Array> {
  const encoder = new TextEncoder();
  let text = '[';
  for (let index = 0, sent = 0; index < count; index++) {
    const row = filmRow(index);
    if (category && row.category_id !== category) continue;
    // Counts rows sent, not the index, as skipped films must not leave a comma.
    text += (sent++ ? ',' : '') + JSON.stringify(row);
    if (sent % ROWS_IN_A_PIECE === 0) {
      yield encoder.encode(text);
      text = '';
    }
  }
  // Closes the array even when no film matched, which gives [].
  yield encoder.encode(`${text}]`);
}

/** Five copies make a title; a third of the titles have their number in the film database. */
function filmRow(index: number) {
  const title = Math.floor(index / 5);
  const adjective = ADJECTIVES[title % ADJECTIVES.length];
  // Moves on once the adjectives are used up. Index 62 is title 12: 'DE - The Silent Orchard of
  // Pellworth 12 (1962)'.
  const noun = NOUNS[Math.floor(title / ADJECTIVES.length) % NOUNS.length];
  const place = PLACES[title % PLACES.length];
  const year = 1950 + (title % 76);
  return {
    num: index + 1,
    name: `${CODES[index % 5]} - The ${adjective} ${noun} of ${place} ${title} (${year})`,
    stream_type: 'movie',
    stream_id: 1_000_000 + index,
    stream_icon: `https://images.example/t/p/w600_and_h900_bestv2/${(title * 7919).toString(36)}.jpg`,
    rating: ((title % 60) / 10 + 4).toFixed(1),
    rating_5based: (title % 50) / 10,
    tmdb: title % 3 === 0 ? String(2_000_000 + title) : '',
    plot: `Somebody in ${place} keeps a secret about the ${noun}, and everybody else keeps another. Now both are out.`,
    trailer: null,
    added: String(1_500_000_000 + index * 700),
    is_adult: 0,
    category_id: String((index % CATEGORIES) + 1),
    category_ids: [(index % CATEGORIES) + 1],
    container_extension: index % 2 ? 'mkv' : 'mp4',
    custom_sid: null,
    direct_source: '',
  };
}
