/** `npm run provider`: the sample provider by hand, on port 8080 or the one given. */

import { startProvider } from '../tests/provider/provider.ts';

const port = Number(process.argv[2] ?? 8080);
const { url, account, playlistUrl, guideUrl } = await startProvider({ port });

console.log(`
  The sample provider is on. End it with Ctrl+C.

  Playlist link   ${playlistUrl}
  Account         server ${account.server}   user ${account.username}   password ${account.password}
  Guide           ${guideUrl}
  Big playlists   ${url}/many/30000.m3u
  DASH channels   ${url}/dash.m3u
`);
