/** The programme guide (XMLTV) around the present, and the archive tables of single channels. */

import { STATIONS, type Station } from './line-up.ts';
import { LOCAL_SHOWS, SHOWS } from './shows.ts';

export interface Programme {
  start: Date;
  stop: Date;
  title: string;
  episode: string;
  description: string;
  category: string;
}

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;
const DAYS_BACK = 3;
const DAYS_AHEAD = 3;
/** A programme takes what would remain of the day when that is less. */
const SHORTEST = 15;

/** What a channel shows between two moments, the programmes at the edges included whole. */
export function schedule(station: Station, from: number, to: number): Programme[] {
  const programmes: Programme[] = [];
  for (let day = Math.floor(from / DAY); day * DAY < to; day++)
    programmes.push(...scheduleOfDay(station, day));
  return programmes.filter(({ start, stop }) => stop.getTime() > from && start.getTime() < to);
}

/** Every day has the same programmes at the same times, as people expect it. */
function scheduleOfDay({ brand, guideId }: Station, day: number): Programme[] {
  const shows = LOCAL_SHOWS[`${brand}.${guideId.slice(-2)}`] ?? SHOWS[brand];
  // Channels of one brand begin at different places; the versions of one station don't.
  const first = STATIONS.findIndex((station) => station.guideId === guideId);
  const programmes: Programme[] = [];
  const end = (day + 1) * DAY;
  let start = day * DAY;
  for (let slot = first; start < end; slot++) {
    const { title, category, minutes, episodes } = shows[slot % shows.length]!;
    const whole = start + minutes * MINUTE;
    const stop = end - whole < SHORTEST * MINUTE ? end : whole;
    const episode = day + Math.floor(slot / shows.length);
    programmes.push({
      start: new Date(start),
      stop: new Date(stop),
      title,
      category,
      episode: `Episode ${(episode % 40) + 1}`,
      description: episodes[episode % episodes.length]!,
    });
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
    for (const { start, stop, title, episode, description, category } of schedule(
      station,
      now - DAYS_BACK * DAY,
      now + DAYS_AHEAD * DAY,
    )) {
      programmes.push(
        `<programme start="${stamp(start)}" stop="${stamp(stop)}" channel="${station.guideId}">` +
          `<title lang="en">${xmlText(title)}</title><sub-title>${xmlText(episode)}</sub-title>` +
          `<desc lang="en">${xmlText(description)}</desc><category>${xmlText(category)}</category></programme>`,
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
