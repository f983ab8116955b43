/** `npm run provider`: the sample provider by hand, on port 8080 or the one given, with all that can go wrong. */

import { type Provider, startProvider } from '../tests/provider/provider.ts';

const port = Number(process.argv[2] ?? 8080);
// Text that isn't a number becomes NaN, which fails the integer test and ends the program before
// any server starts.
if (!Number.isInteger(port) || port < 1 || port > 65_000) {
  console.error(`${process.argv[2]} is no port: npm run provider -- 8080`);
  process.exit(1);
}

const provider = await startProvider({ port });
const { url, account, playlistUrl, guideUrl, services } = provider;
/**
 * All three providers are given the same port, so the text below prints the address each one
 * reports instead of building it from the number.
 */
const expired = await startExpired(port);
const withoutChannels = await startWithoutChannels(port);
// Awaited before the text is printed, so the troubled links already misbehave when someone can
// copy them.
await disturbPlaylists(provider);

console.log(`
  The sample provider is on until you press Ctrl+C. Enter its account in Orvu; the playlist link has no films and series.

  Account         server ${account.server}   user ${account.username}   password ${account.password}
  Playlist link   ${playlistUrl}
  Guide           ${guideUrl}
  Big playlists   ${url}/many/30000.m3u
  Many films      server ${url}/many/200000   with the same user and password
  DASH channels   ${url}/dash.m3u

  Playlists in trouble
    slow          ${url}/slow.m3u
    silent        ${url}/silent.m3u
    refused       ${url}/refused.m3u
    cut off       ${url}/cut.m3u
    endless       ${url}/endless.m3u

  Accounts in trouble, with the same user and password
    expired       server ${expired.url}
    no channels   server ${withoutChannels.url}   (films and series only)
    wrong login   server ${url}   with any other password

  Any other address misbehaves too when told so: tests/provider/provider.ts says how.

  It also plays the services around the application: facts, pictures and trailers of films, subtitles found online, and the
  relay for a phone's page. To use them, build with
  ${Object.entries(services)
    .map(([name, value]) => `${name}=${value}`)
    .join(' \\\n  ')} \\
  npm run build
`);

async function disturbPlaylists({ answer }: Provider): Promise<void> {
  // The real playlist is read first because the slow, cut and endless answers send its content.
  const body = await (await fetch(playlistUrl)).text();
  // The rate follows the length, so the transfer takes about 15 seconds after the 5 second delay
  // whatever the playlist's size: 150,000 characters go at 10,000 a second.
  answer('/slow.m3u', { body, delayMs: 5000, bytesPerSecond: body.length / 15, chunkBytes: 500 });
  answer('/silent.m3u', { stall: 'headers' });
  answer('/refused.m3u', { status: 403 });
  answer('/cut.m3u', { body, dropAfterBytes: Math.round(body.length / 2) });
  answer('/endless.m3u', { body, endless: true });
}

/** The subscription ended yesterday: the account still answers, its streams don't. */
async function startExpired(port: number): Promise<Provider> {
  const provider = await startProvider({ port });
  const login = `/player_api.php?username=${provider.account.username}&password=${provider.account.password}`;
  // The genuine answer has to be fetched before the same address is overridden below; only status
  // and end date are then changed, and the other fields stay as the provider sent them.
  const info = await (await fetch(provider.url + login)).json();
  // The date is Unix time in seconds, as text, hence the division of the milliseconds by 1000 and
  // the 86,400 taken off for one day.
  const yesterday = String(Math.floor(Date.now() / 1000) - 24 * 3600);
  const user_info = { ...info.user_info, status: 'Expired', exp_date: yesterday };
  provider.answer(login, { body: JSON.stringify({ ...info, user_info }) });
  for (const streams of ['/live/*', '/movie/*', '/series/*']) provider.answer(streams, { status: 403 });
  return provider;
}

/** No live catalogue, and a playlist that holds only films, as providers send them along. */
async function startWithoutChannels(port: number): Promise<Provider> {
  const provider = await startProvider({ port });
  const { url, account } = provider;
  const login = `username=${account.username}&password=${account.password}`;
  // The films come from the provider's own catalogue, so the playlist written below names streams
  // with ids it knows.
  const films: { name: string; stream_id: number; container_extension: string }[] = await (
    await fetch(`${url}/player_api.php?${login}&action=get_vod_streams`)
  ).json();
  // Each film becomes two lines, title and address: id 7 with container mp4 ends in /7.mp4. Both
  // lines carry their own line break, so the entries are joined without a separator.
  const entries = films.map(
    ({ name, stream_id, container_extension }) =>
      `#EXTINF:-1 group-title="Films",${name}\n` +
      `${url}/movie/${account.username}/${account.password}/${stream_id}.${container_extension}\n`,
  );
  // The star before action lets the pattern match whatever login precedes it, and the one at the
  // end covers the different live requests, which all get an empty list.
  provider.answer('/player_api.php?*action=get_live_*', { body: '[]' });
  provider.answer('/get.php', { body: `#EXTM3U\n${entries.join('')}` });
  return provider;
}
