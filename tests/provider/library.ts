/** The sample provider's films and series. They share a few small files. */

export interface Category {
  id: string;
  name: string;
}

export interface Film {
  id: string;
  /** Its number in the film database, the same for all its copies. */
  tmdbId: string;
  title: string;
  year: number;
  rating: string;
  categoryId: string;
  /** The file's container, which is also the ending of its address. */
  container: 'mp4' | 'mkv';
}

export interface Episode {
  id: string;
  season: number;
  number: number;
  title: string;
}

export interface Series {
  id: string;
  tmdbId: string;
  title: string;
  year: number;
  categoryId: string;
  episodes: Episode[];
}

/** Length of every film and episode file. */
export const FILM_SECONDS = 360;

export const FILM_CATEGORIES: readonly Category[] = [
  { id: '501', name: 'EN | Drama' },
  { id: '502', name: 'EN | Adventure' },
  { id: '503', name: 'EN | Family' },
  { id: '504', name: 'EN | Thriller 4K' },
];

export const SERIES_CATEGORIES: readonly Category[] = [
  { id: '601', name: 'EN | Drama Series' },
  { id: '602', name: 'EN | Comedy Series' },
];

const FILM_TITLES = [
  ...['The Long Tide', 'Paper Lanterns', 'Last Train to Alder Bay', 'The Glass Orchard', 'Salt and Ember'],
  ...['Nine Winters', 'A House of Sparrows', 'The Cartographer', 'Midnight at the Lido', 'Copper Sky'],
  ...[
    'The Quiet Harbour',
    'Beyond Fennel Hill',
    'Marigold Street',
    'The Second Lighthouse',
    'North of Morning',
  ],
  ...['The Clockmaker’s Daughter', 'Falling Upwards', 'Tin Kingdom', 'The Slow Parade', 'Blue Hour'],
  ...['Ashes of Summer', 'The Ferryman’s Debt', 'Small Giants', 'The Velvet Room'],
];

export const FILMS: readonly Film[] = FILM_TITLES.flatMap((title, index): Film[] => {
  const year = 1996 + ((index * 7) % 30);
  const film: Film = {
    id: String(2001 + index),
    tmdbId: String(51_001 + index),
    title: `${title} (${year})`,
    year,
    rating: (5.4 + ((index * 13) % 38) / 10).toFixed(1),
    categoryId: FILM_CATEGORIES[index % 4]!.id,
    container: index % 3 === 1 ? 'mkv' : 'mp4',
  };
  // Some films come twice, as providers have them.
  const copy: Film = { ...film, id: String(2101 + index), title: `4K: ${film.title}`, categoryId: '504' };
  return index % 4 === 0 ? [film, copy] : [film];
});

const SERIES_TITLES = [
  'Harbour Street',
  'The Night Librarian',
  'Two Left Feet',
  'Fjordline',
  'The Understudies',
  'Copper & Daughter',
];

export const SERIES: readonly Series[] = SERIES_TITLES.map((title, index) => {
  const year = 2012 + index * 2;
  return {
    id: String(3001 + index),
    tmdbId: String(61_001 + index),
    title: `${title} (${year})`,
    year,
    categoryId: SERIES_CATEGORIES[index % 2]!.id,
    episodes: [1, 2].flatMap((season) =>
      Array.from({ length: 6 }, (_, episode) => ({
        id: String(40_000 + index * 100 + season * 10 + episode),
        season,
        number: episode + 1,
        title: `${title} - S0${season}E0${episode + 1}`,
      })),
    ),
  };
});
