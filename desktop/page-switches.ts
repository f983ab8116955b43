/**
 * Browser switches that give the page what the application needs: providers send no cross-origin headers and
 * often plain http, playback starts by itself, films offer their other sound tracks, and nothing slows down
 * behind other windows.
 */
export const PAGE_SWITCHES: readonly string[] = [
  '--disable-web-security',
  '--allow-running-insecure-content',
  '--autoplay-policy=no-user-gesture-required',
  '--enable-blink-features=AudioVideoTracks',
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  '--disable-features=LocalNetworkAccessChecks,Translate',
];
