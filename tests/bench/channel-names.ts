/** Names as providers write them, the same in every run. */

const WORDS = (
  'sky sport news cinema one two three movies action comedy drama premier league football canal plus discovery ' +
  'geographic nature world history kids cartoon junior music hits radio classic arabic türkiye españa deportes ' +
  'película fútbol россия канал family gold max extra prime live city night day love star moon island river'
).split(' ');
const REGIONS = ['UK', 'DE', 'FR', 'US', 'TR', 'ES'];
const VERSIONS = ['HD', 'FHD', 'SD', '4K', 'ᴿᴬᵂ', ''];

/** About three versions of each station. */
export function channelNames(count: number): string[] {
  const pick = <T>(list: readonly T[], number: number) => list[number % list.length]!;
  return Array.from({ length: count }, (_, i) => {
    // Three values of `i` in a row share one station. `Math.imul` may give a negative number, and
    // `%` would then lead outside the lists, so `>>> 0` makes it unsigned. The first station,
    // 2,654,435,761, gets DE and 61.
    const station = Math.imul(Math.floor(i / 3) + 1, 2_654_435_761) >>> 0;
    const words = [station, station >>> 7, station >>> 14].map((number) => pick(WORDS, number));
    // The first station comes as HD, FHD and SD, the second as 4K, ᴿᴬᵂ and without a version,
    // where `trim` takes the space left over.
    return `${pick(REGIONS, station)}: ${words.join(' ')} ${station % 90} ${pick(VERSIONS, i)}`.trim();
  });
}
