/** The sample provider's live channels. Every programme brand has its own pictures, colour and sound. */

export const BRANDS = {
  news: { title: 'Meridian News', colours: ['#0b2a55', '#2f7fd6'] },
  sport: { title: 'Arena Sport', colours: ['#0d4a2f', '#35b36b'] },
  cinema: { title: 'Lantern Cinema', colours: ['#2a1747', '#e08a4b'] },
  nature: { title: 'Wild Shore', colours: ['#0c4a5a', '#f2a65a'] },
  science: { title: 'Orbit Science', colours: ['#141a3c', '#8d7bf0'] },
  kitchen: { title: 'Saffron Kitchen', colours: ['#6b2f14', '#f3b04a'] },
  kids: { title: 'Kite Kids', colours: ['#1f6fb0', '#f7d154'] },
  music: { title: 'Velvet Music', colours: ['#4a1242', '#e05a9c'] },
} as const;

/**
 * Follows the keys of BRANDS. A new brand also needs its shows in the guide and a recorded loop
 * for each quality its stations have, as both are looked up by this key.
 */
export type Brand = keyof typeof BRANDS;
export type Quality = 'hd' | 'sd';

export interface Station {
  /** The account's stream id. */
  id: string;
  /**
   * Place in the playlist, from 1; the id is always 100 more.
   */
  number: number;
  /**
   * With its quality ending, which decides the quality and is cut off for the guide.
   */
  name: string;
  group: string;
  brand: Brand;
  quality: Quality;
  /** Two versions of one station share their guide. */
  guideId: string;
  archiveDays: number;
}

/**
 * The order here gives the ids and numbers, so a name put in the middle moves all stations behind
 * it; add at the end to keep them. Each entry is a brand followed by its station names. The
 * country must have two letters, as the guide reads the last two of guideId to find local shows.
 * 'Meridian News HD' and 'Meridian News SD' both become meridian-news.uk and so share their
 * programmes.
 */
const GROUPS: [group: string, country: string, archiveDays: number, entries: [Brand, ...string[]][]][] = [
  [
    'UK | News',
    'uk',
    3,
    [['news', 'Meridian News HD', 'Meridian News SD', 'Meridian World HD', 'Meridian Business HD']],
  ],
  [
    'UK | Sport',
    'uk',
    3,
    [
      [
        'sport',
        'Arena Sport 1 HD',
        'Arena Sport 1 SD',
        'Arena Sport 2 HD',
        'Arena Football HD',
        'Arena Tennis HD',
      ],
    ],
  ],
  [
    'UK | Film',
    'uk',
    7,
    [['cinema', 'Lantern Cinema HD', 'Lantern Cinema SD', 'Lantern Classics HD', 'Lantern Family HD']],
  ],
  [
    'UK | Documentary',
    'uk',
    7,
    [
      ['nature', 'Wild Shore HD', 'Wild Shore SD', 'Wild Forest HD'],
      ['science', 'Orbit Science HD', 'Orbit Science SD', 'Orbit History HD'],
    ],
  ],
  ['UK | Lifestyle', 'uk', 3, [['kitchen', 'Saffron Kitchen HD', 'Saffron Kitchen SD', 'Saffron Garden HD']]],
  ['UK | Kids', 'uk', 3, [['kids', 'Kite Kids HD', 'Kite Kids SD', 'Kite Junior HD']]],
  [
    'UK | Music',
    'uk',
    0,
    [['music', 'Velvet Music HD', 'Velvet Music SD', 'Velvet Jazz HD', 'Velvet Classics HD']],
  ],
  [
    'DE | Nachrichten',
    'de',
    3,
    [['news', 'Meridian Nachrichten HD', 'Meridian Nachrichten SD', 'Meridian Wetter HD']],
  ],
  ['DE | Sport', 'de', 3, [['sport', 'Arena Bundesweit HD', 'Arena Wintersport HD']]],
  [
    'DE | Dokumentation',
    'de',
    3,
    [
      ['nature', 'Wilde Küste HD'],
      ['science', 'Orbit Wissen HD'],
    ],
  ],
  ['FR | Info', 'fr', 3, [['news', 'Méridien Info HD', 'Méridien Monde HD']]],
  ['FR | Cinéma', 'fr', 0, [['cinema', 'Lanterne Cinéma HD', 'Lanterne Classique HD']]],
  ['ES | Deportes', 'es', 0, [['sport', 'Arena Deportes HD', 'Arena Fútbol HD']]],
  ['ES | Cocina', 'es', 0, [['kitchen', 'Cocina Azafrán HD']]],
];

/** Ids run from 101 on, in playlist order. */
export const STATIONS: readonly Station[] = GROUPS.flatMap(([group, country, archiveDays, entries]) =>
  entries.flatMap(([brand, ...names]) => names.map((name) => ({ group, country, archiveDays, brand, name }))),
).map(({ country, name, ...rest }, index) => ({
  ...rest,
  name,
  id: String(101 + index),
  number: index + 1,
  quality: name.endsWith(' SD') ? 'sd' : 'hd',
  guideId: `${slug(name.replace(/ [HS]D$/, ''))}.${country}`,
}));

export function findStation(id: string): Station | undefined {
  // Ids are compared as text, so '0101' finds nothing, and an unknown id gives undefined.
  return STATIONS.find((station) => station.id === id);
}

function slug(name: string): string {
  // Splitting é into e and its accent lets the accent be dropped alone: 'Méridien Info' becomes
  // meridien-info. Without that step the é itself would turn into a hyphen. Every run of other
  // signs becomes one hyphen, so names that differ only in such signs get the same guide within a
  // country.
  return name
    .normalize('NFD')
    .replace(/\p{Diacritic}/gu, '')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-');
}
