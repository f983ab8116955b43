/** The moving wall of film posters behind the Welcome screen. */

import { html, type SafeMarkup } from '../toolkit/html';

/** Pictures in assets/welcome/, in the order in which they hang. */
export const WELCOME_POSTERS = [
  'caminandes-llamigos-night',
  'tos-still-09',
  'caminandes-gran-dillama',
  'the-daily-dweebs-movie-poster',
  'elephantsdreamposter',
  'sintel-still-3',
  'coffee-run-movie-poster',
  'spring2019alphaposterblender',
  'sintel-poster',
  'tos-still-03',
  'caminandes-llamigos',
  'elephants-dream-still-s5',
  'tos-poster',
  'sprite-fright-movie-poster',
  'big-buck-bunny-poster-big',
  'charge-movie-poster',
  'sintel-still-1',
  'cosmoslaundromatposter',
] as const;

const WALL_ROWS = 4;
/** How many posters later each row begins than the one above. */
const WALL_ROW_OFFSET = 5;

export function buildWelcomeWall(): SafeMarkup {
  const rows = Array.from({ length: WALL_ROWS }, (_, row) => {
    const start = (row * WALL_ROW_OFFSET) % WELCOME_POSTERS.length;
    const names = [...WELCOME_POSTERS.slice(start), ...WELCOME_POSTERS.slice(0, start)];
    // Twice, so that a row that has moved by half its length looks as it did at first.
    const pictures = [...names, ...names].map((name) => html`<img src="./welcome/${name}.jpg" alt="">`);
    return html`<div class="welcome-wall-row">${pictures}</div>`;
  });
  return html`<div class="welcome-wall" aria-hidden="true"><div class="welcome-wall-rows">${rows}</div></div>`;
}
