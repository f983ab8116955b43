/*
 * Runs tables of sample names through the channel and group parsers and compares the results with
 * the expected parts. Channel rows check display name, grouping key and version label together,
 * since one split of the words yields all three. Heading and group rows check their own functions
 * independently.
 */
import { expect, test } from 'vitest';
import { isSeparatorName, parseChannelName } from './channel-name';
import { parseGroupName } from './group-name';

// Columns are name, group, display name, key and label. For "Sky Sports 1 HD" the backward scan
// passes HD and 1, then gives 1 back to the name; the key drops the plural, giving "skysport1".
test.each([
  ['UK: BBC One HD', 'UK | Entertainment', 'BBC One', 'uk:bbcone', 'HD'],
  ['Channel 5', '', 'Channel 5', 'channel5', 'Default'],
  ['Sky Sports 1 HD', '', 'Sky Sports 1', 'skysport1', 'HD'],
  ['UK: Sky Sport 1', '', 'Sky Sport 1', 'uk:skysport1', 'UK'],
  ['DE: RTL 50 fps', '', 'RTL', 'de:rtl', '50 FPS'],
  ['Arte 1080p & RAW', 'FR | Culture', 'Arte', 'fr:arte', '1080P RAW'],
  ['VIP: TF 1 ᴴᴰ', '', 'TF1', 'tf1', 'VIP HD'],
  ['4K', '', '4K', '4k', 'Default'], // the first word is always the name's
  ['Canal+ Sport', '', 'Canal+ Sport', 'canalplussport', 'Default'],
  ['Первый канал HD', '', 'Первый канал', 'первыйканал', 'HD'],
  ['⚽️ Télé-Zürich', '', '⚽️ Télé Zürich', 'telezurich', 'Default'],
  ['ABC News (720p) [Not 24/7]', '', 'ABC News', 'abcnew', '720P'],
  ['France 24 [FR] HD (1080i) [Geo-blocked]', '', 'France 24 FR', 'france24fr', 'HD 1080I'],
  ['Kanali 7 Ⓢ', '', 'Kanali 7', 'kanali7', 'Default'],
  ['ITV [+1]', '', 'ITV +1', 'itvplus1', 'Default'],
  ['UK| BBC ONE', '', 'BBC ONE', 'uk:bbcone', 'UK'],
  ['|UK| BBC ONE HD', '', 'BBC ONE', 'uk:bbcone', 'HD'],
  ['TV | Sport', '', 'TV Sport', 'tvsport', 'Default'],
  ['UK:', '', 'UK:', 'uk:uk', 'UK'],
  ['STVR :24', '', 'STVR :24', 'stvr24', 'Default'],
  ['UK : BBC One', '', 'BBC One', 'uk:bbcone', 'UK'],
  ['Class Press', '', 'Class Press', 'classpress', 'Default'],
])('%s in "%s" is %s', (name, group, displayName, groupKey, versionLabel) => {
  // A partial match, so prefix, market and keyWords stay unchecked here.
  expect(parseChannelName(name, group)).toMatchObject({ displayName, groupKey, versionLabel });
});

// The first character, doubled, must open and close the text with something between: "####" leaves
// nothing after both pairs are cut.
test.each([
  ['#### SPORT ####', true],
  ['-- News --', true],
  ['★★★ VIP ★★★', true],
  ['#### SPORT', false],
  ['####', false],
  ['## SPORT ==', false],
])('"%s" is a heading: %s', (name, heading) => {
  expect(isSeparatorName(name)).toBe(heading);
});

// Columns are group, region, base and the events flag; "FR:" has nothing after its prefix, so it
// stays whole.
test.each([
  ['|DE| SPORT HD', 'DE', 'SPORT', false],
  ['[FR] Cinéma', 'FR', 'CINÉMA', false],
  ['FR: CINEMA FHD/HEVC', 'FR', 'CINEMA', false],
  ['FR - CINEMA', 'FR', 'CINEMA', false],
  ['UK | PPV Events', 'UK', 'PPV EVENTS', true],
  ['Sport/Kids', '', 'SPORT/KIDS', false],
  ['FR:', '', 'FR:', false],
  ['UHD 4K', '', 'UHD 4K', false],
])('the group %s', (group, region, base, events) => {
  expect(parseGroupName(group)).toEqual({ region, base, events });
});
