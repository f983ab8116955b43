/** The programme guide (XMLTV) around the present, and the archive tables of single channels. */

import { BRANDS, type Brand, STATIONS, type Station } from './line-up.ts';

export interface Programme {
  start: Date;
  stop: Date;
  title: string;
  episode: string;
  description: string;
}

const DAY = 24 * 3600_000;
const DAYS_BACK = 3;
const DAYS_AHEAD = 2;
/** A channel's evening repeats this pattern of lengths, in minutes; together they fill half a day. */
const LENGTHS = [30, 45, 60, 30, 90, 45, 60, 30, 105, 45, 60, 120];

const TITLES: Record<Brand, string[]> = {
  news: [
    'Morning Briefing',
    'The World at Noon',
    'Market Report',
    'Newsroom Live',
    'Weather Outlook',
    'The Long Interview',
  ],
  sport: [
    'Matchday Live',
    'Cup Highlights',
    'Training Ground',
    'The Final Whistle',
    'Cycling Weekly',
    'Legends of the Pitch',
  ],
  cinema: [
    'The Long Tide',
    'Paper Lanterns',
    'Last Train to Alder Bay',
    'Behind the Camera',
    'The Glass Orchard',
    'Double Feature',
  ],
  nature: [
    'Life on the Shore',
    'Seals of the North',
    'Secret Forests',
    'Tide Tables',
    'The Heron Year',
    'Under the Ice',
  ],
  science: [
    'The Rings of Saturn',
    'How Bridges Stand',
    'Deep Time',
    'Ask an Astronomer',
    'Machines That Learn',
    'The Last Glacier',
  ],
  kitchen: [
    'One Pot Wonders',
    'Market to Table',
    'The Bread Hour',
    'Spice Routes',
    'Sunday Roast',
    'Sweet Endings',
  ],
  kids: [
    'Kite Club',
    'The Puddle Pirates',
    'Moon Rabbit',
    'Build It Big',
    'Bedtime Stories',
    'Dino Detectives',
  ],
  music: [
    'Vinyl Evenings',
    'Unplugged at Nine',
    'Festival Nights',
    'Strings Attached',
    'The Jazz Cellar',
    'New Voices',
  ],
};

/** What a channel shows between two moments, the programmes at the edges included whole. */
export function schedule({ brand, number }: Station, from: number, to: number): Programme[] {
  const programmes: Programme[] = [];
  // Every channel starts its pattern at another place, so that not all programmes change at once.
  let slot = number % LENGTHS.length;
  let start = Math.floor(from / DAY) * DAY - DAY;
  for (; start < to; slot++) {
    const minutes = LENGTHS[slot % LENGTHS.length]!;
    const stop = start + minutes * 60_000;
    const title = TITLES[brand][(slot + number) % TITLES[brand].length]!;
    const count = Math.floor(start / DAY) % 40;
    if (stop > from) {
      programmes.push({
        start: new Date(start),
        stop: new Date(stop),
        title,
        episode: `Part ${count + 1}`,
        description: `${title} brings you ${minutes} minutes from ${BRANDS[brand].title}, with guests, pictures and stories worth staying for.`,
      });
    }
    start = stop;
  }
  return programmes;
}

export function xmltv(origin: string, now: number): string {
  const channels: string[] = [];
  const programmes: string[] = [];
  const seen = new Set<string>();
  for (const station of STATIONS) {
    if (seen.has(station.guideId)) continue;
    seen.add(station.guideId);
    const name = station.name.replace(/ [HS]D$/, '');
    channels.push(
      `<channel id="${station.guideId}"><display-name>${xmlText(name)}</display-name>` +
        `<icon src="${origin}/logo/${station.id}.svg"/></channel>`,
    );
    for (const { start, stop, title, episode, description } of schedule(
      station,
      now - DAYS_BACK * DAY,
      now + DAYS_AHEAD * DAY,
    )) {
      programmes.push(
        `<programme start="${stamp(start)}" stop="${stamp(stop)}" channel="${station.guideId}">` +
          `<title lang="en">${xmlText(title)}</title><sub-title>${xmlText(episode)}</sub-title>` +
          `<desc lang="en">${xmlText(description)}</desc><category>${BRANDS[station.brand].genre}</category></programme>`,
      );
    }
  }
  return `<?xml version="1.0" encoding="UTF-8"?>\n<tv generator-info-name="Sample provider">\n${[
    ...channels,
    ...programmes,
  ].join('\n')}\n</tv>\n`;
}

function stamp(date: Date): string {
  return `${date.toISOString().slice(0, 19).replace(/[-:T]/g, '')} +0000`;
}

/** Text for use inside XML elements and attributes. */
export function xmlText(text: string): string {
  return text.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`);
}
