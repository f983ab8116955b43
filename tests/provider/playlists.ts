/** Playlist texts: the account's channels, HLS playlists, and lists of any length for measuring. */

import { STATIONS, type Station } from './line-up.ts';
import { SEGMENT_SECONDS, segmentNumber, segmentTime } from './live-media.ts';
import { LIVE_LANGUAGES } from './subtitles.ts';
import { type Account, credentialPath, credentialQuery } from './xtream-api.ts';

/** The live channels. `output` is the form of their addresses: `ts` or `m3u8`. */
export function channelPlaylist(origin: string, account: Account, output: string): string {
  const lines = [`#EXTM3U url-tvg="${origin}/xmltv.php?${credentialQuery(account)}"`];
  for (const station of STATIONS) {
    // The text starts with its own space because it is glued straight behind `group-title`; a
    // station with no archive days adds nothing.
    const archive = station.archiveDays > 0 ? ` catchup="xc" catchup-days="${station.archiveDays}"` : '';
    lines.push(
      `#EXTINF:-1 tvg-id="${station.guideId}" tvg-chno="${station.number}" tvg-name="${station.name}"` +
        ` tvg-logo="${origin}/logo/${station.id}.svg" group-title="${station.group}"${archive},${station.name}`,
      `${origin}/live/${credentialPath(account)}/${station.id}.${output}`,
    );
  }
  return `${lines.join('\n')}\n`;
}

const MANY_GROUPS = ['News', 'Sport', 'Cinema', 'Series', 'Kids', 'Music', 'Documentary', 'Regional'];
const MANY_COUNTRIES = ['UK', 'DE', 'FR', 'ES', 'IT', 'PL', 'NL', 'PT', 'SE', 'GR', 'TR', 'RO'];
const MANY_WORDS = [
  'Amber',
  'Birch',
  'Cobalt',
  'Dune',
  'Ember',
  'Fjord',
  'Grove',
  'Heron',
  'Iris',
  'Juniper',
];
/**
 * The generator holds at most this many entries as text. A count of 2500 yields the header, then
 * pieces of 1000, 1000 and 500 entries.
 */
const ENTRIES_PER_PIECE = 1000;

/** A list of so many channels; each plays one of the real ones under an address of its own. */
export async function* manyChannels(
  origin: string,
  account: Account,
  count: number,
  output: string,
): AsyncGenerator<Uint8Array> {
  yield Buffer.from('#EXTM3U\n');
  for (let from = 0; from < count; from += ENTRIES_PER_PIECE) {
    let text = '';
    for (let index = from; index < Math.min(count, from + ENTRIES_PER_PIECE); index++) {
      // The group changes every 60 entries and the country every 480, once all eight groups have
      // passed. Index 500 gives 8 % 8 = 0, `News`, and country 1, `DE`.
      const group = MANY_GROUPS[Math.floor(index / 60) % MANY_GROUPS.length];
      const country = MANY_COUNTRIES[Math.floor(index / 480) % MANY_COUNTRIES.length];
      // The word pairs repeat after 100 entries, so the running number keeps names distinct: index
      // 37 becomes `Heron Dune 38`.
      const name = `${MANY_WORDS[index % 10]} ${MANY_WORDS[Math.floor(index / 10) % 10]} ${index + 1}`;
      // Stations repeat in turn, so `?copy=` below is what makes each address differ. The list
      // must not be empty, or there is no station to read.
      const station = STATIONS[index % STATIONS.length]!;
      text +=
        `#EXTINF:-1 tvg-id="many-${index + 1}" tvg-logo="${origin}/logo/${station.id}.svg"` +
        ` group-title="${country} | ${group}",${name}\n` +
        `${origin}/live/${credentialPath(account)}/${station.id}.${output}?copy=${index + 1}\n`;
    }
    yield Buffer.from(text);
  }
}

/** The choice of picture sizes that an HLS channel starts with; those with films have subtitles. */
export function hlsMaster({ id, quality, brand }: Station, search: string): string {
  const languages = brand === 'cinema' ? Object.entries(LIVE_LANGUAGES) : [];
  const subtitles = languages.map(
    ([code, name]) =>
      `#EXT-X-MEDIA:TYPE=SUBTITLES,GROUP-ID="text",NAME="${name}",LANGUAGE="${code}",AUTOSELECT=YES,DEFAULT=NO,FORCED=NO,URI="/hls/${id}/text-${code}.m3u8"`,
  );
  // The name must equal the `GROUP-ID` above. Without subtitle tracks the attribute is left out,
  // as it would point to a group that doesn't exist.
  const group = subtitles.length > 0 ? ',SUBTITLES="text"' : '';
  const hd = [
    '#EXT-X-STREAM-INF:BANDWIDTH=900000,RESOLUTION=1280x720,FRAME-RATE=25.000,CODECS="avc1.4d401f,mp4a.40.2"' +
      group,
    `/hls/${id}/hd.m3u8${search}`,
  ];
  const sd = [
    '#EXT-X-STREAM-INF:BANDWIDTH=300000,RESOLUTION=640x360,FRAME-RATE=12.500,CODECS="avc1.4d401e,mp4a.40.2"' +
      group,
    `/hls/${id}/sd.m3u8${search}`,
  ];
  return ['#EXTM3U', '#EXT-X-VERSION:3', ...subtitles, ...(quality === 'hd' ? hd : []), ...sd, ''].join('\n');
}

/** The segments of a rolling window that ends now. */
export function hlsLive(
  id: string,
  quality: string,
  now: number,
  windowSeconds: number,
  seconds = SEGMENT_SECONDS,
): string {
  // How many basic segments one listed segment spans. `seconds` has to be a whole multiple of
  // `SEGMENT_SECONDS`, or the numbers in the addresses become fractions.
  const parts = seconds / SEGMENT_SECONDS;
  // The end is exclusive and rounded down, so a long segment is listed only once all its parts lie
  // before the current number: at number 17 with 3 parts, the end is 5 and the last part listed is
  // 14.
  const end = Math.floor(segmentNumber(now) / parts);
  // At least three segments are listed, however short the window. A window of 60 seconds in
  // segments of 10 lists six.
  const first = end - Math.max(3, Math.round(windowSeconds / seconds));
  return [...mediaHeader(first, seconds), ...mediaSegments(id, quality, first, end, seconds), ''].join('\n');
}

/** A past programme, whole. */
export function hlsArchive(id: string, quality: string, from: number, seconds: number): string {
  const first = segmentNumber(from);
  // Rounded up, so a programme that stops inside a segment still gets that segment: a length of
  // 2.5 segments lists three.
  const end = first + Math.ceil(seconds / SEGMENT_SECONDS);
  return [
    ...mediaHeader(first),
    '#EXT-X-PLAYLIST-TYPE:VOD',
    ...mediaSegments(id, quality, first, end),
    '#EXT-X-ENDLIST',
    '',
  ].join('\n');
}

/**
 * The sequence number is that of the first listed segment. As it comes from the clock, it grows
 * while a live window moves on, and a player that loads the list again can tell which segments it
 * already knows.
 */
function mediaHeader(first: number, seconds = SEGMENT_SECONDS): string[] {
  return [
    '#EXTM3U',
    '#EXT-X-VERSION:3',
    `#EXT-X-TARGETDURATION:${seconds}`,
    `#EXT-X-MEDIA-SEQUENCE:${first}`,
  ];
}

function mediaSegments(
  id: string,
  quality: string,
  first: number,
  end: number,
  seconds = SEGMENT_SECONDS,
): string[] {
  const parts = seconds / SEGMENT_SECONDS;
  return Array.from({ length: end - first }, (_, index) => {
    // Back from long segments to basic ones, which the addresses and times are counted in: with 3
    // parts, long segments 5 and 6 become 15 and 18.
    const number = (first + index) * parts;
    return [
      `#EXT-X-PROGRAM-DATE-TIME:${segmentTime(number).toISOString()}`,
      `#EXTINF:${seconds}.000,`,
      `/hls/${id}/${quality}/${number}.${quality.startsWith('text') ? 'vtt' : 'ts'}${parts === 1 ? '' : `?seconds=${seconds}`}`,
    ];
  }).flat();
}
