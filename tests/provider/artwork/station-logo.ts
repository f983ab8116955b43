/** The channels' logos, drawn as SVG when they are asked for. */

import { xmlText } from '../guide.ts';
import { BRANDS, type Brand, type Station } from '../line-up.ts';

/**
 * Builds one square SVG per call: a gradient tile in the brand's two colours, the brand's emblem
 * and a caption. Emblems are drawn in a 200 by 200 space and inherit white from the group around
 * them, so a shape names a fill only to differ from it. They end well above the caption at y 176.
 */
const EMBLEMS: Record<Brand, string> = {
  news: '<circle cx="100" cy="88" r="44"/><path d="M56 88h88M100 44c-26 24-26 64 0 88M100 44c26 24 26 64 0 88" stroke="#0008" stroke-width="7" fill="none"/>',
  sport: '<circle cx="100" cy="88" r="44"/><path d="M100 66l21 15-8 25H87l-8-25z" fill="#0008"/>',
  cinema:
    '<rect x="64" y="52" width="72" height="76" rx="18"/><path d="M84 38h32v14H84zM84 128h32v12H84z"/><circle cx="100" cy="90" r="17" fill="#0008"/>',
  nature:
    '<path d="M100 40c40 22 44 66 0 98-44-32-40-76 0-98z"/><path d="M100 62v76" stroke="#0008" stroke-width="7"/>',
  science:
    '<circle cx="100" cy="88" r="32"/><ellipse cx="100" cy="88" rx="62" ry="17" fill="none" stroke="#fffc" stroke-width="8" transform="rotate(-18 100 88)"/>',
  kitchen: '<path d="M52 74h96v34c0 20-14 28-28 28H80c-14 0-28-8-28-28z"/><path d="M46 58h108v12H46z"/>',
  kids: '<path d="M100 36l40 42-40 60-40-60z"/><path d="M60 78h80M100 36v102" stroke="#0008" stroke-width="6"/>',
  music: '<path d="M82 44l56-10v72a18 15 0 1 1-12-14V60l-32 6v52a18 15 0 1 1-12-14z"/>',
};

export function stationLogo({ brand, name }: Station): string {
  const [dark, light] = BRANDS[brand].colours;
  // A quality suffix goes first, then the first word if others remain: "Orbit Science HD" becomes
  // "Science", while a one-word name stays whole.
  const words = name.replace(/ [HS]D$/, '').split(' ');
  const last = words.length > 1 ? words.slice(1).join(' ') : words.join(' ');
  // Up to 8 characters keep size 32, since 270 / 8 is 33.75; longer captions shrink, so 12
  // characters get 22.5.
  const size = Math.min(32, 270 / Math.max(6, last.length));
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 200 200">
<defs><linearGradient id="g" x2="0.4" y2="1"><stop stop-color="${light}"/><stop offset="1" stop-color="${dark}"/></linearGradient></defs>
<rect width="200" height="200" rx="36" fill="url(#g)"/><g fill="#fff">${EMBLEMS[brand]}</g>
<text x="100" y="176" fill="#fff" font-family="Inter, 'Segoe UI', sans-serif" font-weight="700" font-size="${size.toFixed(1)}" text-anchor="middle">${xmlText(last)}</text></svg>`;
}
