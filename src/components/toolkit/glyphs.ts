/**
 * The small pictures of the interface: markup on a 24 by 24 square that takes its colour from the text around
 * it. Insert them with `raw`.
 */

const GLYPH = '<svg viewBox="0 0 24 24"';
/**
 * The default of the helpers below; a caller that passes its own attributes replaces it.
 */
const HIDDEN = 'aria-hidden="true"'; // readers take the button's own label

/** Which line ends and corners are round. */
type Ends = 'round' | 'round-caps' | 'round-joins';

/**
 * Lines without filling. The width counts in units of the 24 square: 2 shows as 4 pixels on an
 * icon 48 pixels wide. What `ends` doesn't name gets no attribute, so 'round-joins' leaves the
 * caps to the style rules or, without any, to SVG's flat default.
 */
function stroked(width: number, ends: Ends, shapes: string, aria = HIDDEN): string {
  const caps = ends === 'round-joins' ? '' : ' stroke-linecap="round"';
  const joins = ends === 'round-caps' ? '' : ' stroke-linejoin="round"';
  const paint = `fill="none" stroke="currentColor" stroke-width="${width}"${caps}${joins}`;
  return `${GLYPH} ${aria} ${paint}>${shapes}</svg>`;
}

/**
 * `attributes` takes the place of `HIDDEN` and isn't added to it: who wants both has to repeat it,
 * as `KEYBOARD_ICON` does.
 */
function filled(shapes: string, attributes = HIDDEN): string {
  return `${GLYPH} ${attributes} fill="currentColor">${shapes}</svg>`;
}

/** Fill and stroke come from the style rules of the screen that shows it. */
function plain(shapes: string): string {
  // Without such rules SVG fills in black and draws no line: the chevron would be a black
  // triangle.
  return `${GLYPH} ${HIDDEN}>${shapes}</svg>`;
}

const PLAY_SHAPE =
  '<path d="M7.5 5.2v13.6a1 1 0 0 0 1.54.84l10.4-6.8a1 1 0 0 0 0-1.68L9.04 4.36A1 1 0 0 0 7.5 5.2z"/>';
/**
 * Made of lines that cross a circle, so it has to be stroked; filled, it would be a plain disc.
 */
const GLOBE_SHAPES =
  '<circle cx="12" cy="12" r="9"/><ellipse cx="12" cy="12" rx="4" ry="9"/><path d="M3.6 9h16.8M3.6 15h16.8"/>';
/**
 * Only the path data, not a whole `<path>`, so that `BOOKMARK_PLUS_ICON` can append to it.
 */
const BOOKMARK_OUTLINE = 'M6.5 3.5h11a1 1 0 0 1 1 1v16L12 16l-6.5 4.5v-16a1 1 0 0 1 1-1z';
/**
 * Two outlines, hand and cuff. The second has no `M` of its own: after the first `z` the pen is
 * back at 7.5 10.8, and `H4.6` draws on from there. Moving the start therefore moves both.
 */
const THUMB_OUTLINE =
  'M7.5 10.8l3.6-7a1.9 1.9 0 0 1 2.3 2.3l-.8 3.4h5.6a2 2 0 0 1 2 2.4l-1.4 6.9a2 2 0 0 1-2 1.6H7.5zH4.6' +
  'a1 1 0 0 0-1 1v7.6a1 1 0 0 0 1 1h2.9z';

// Playing

export const PLAY_ICON = filled(PLAY_SHAPE, '');
/**
 * The same triangle as `PLAY_ICON`, but the style rules decide on line and filling.
 */
export const PLAY_OUTLINE_ICON = plain(PLAY_SHAPE);
export const PAUSE_ICON = filled(
  '<rect x="6" y="4.5" width="4" height="15" rx="1.2"/><rect x="14" y="4.5" width="4" height="15" rx="1.2"/>',
  '',
);
export const RESTART_ICON = stroked(2.2, 'round', '<path d="M4.2 4.4v4.9h4.9M4.6 9A8.2 8.2 0 1 1 3.9 14"/>');
/**
 * A filled band instead of a stroked line: arcs of radius 9.1 and 6.5 around the same centre leave
 * it 2.6 wide, so a `stroke-width` wouldn't set its thickness.
 */
export const REPLAY_ICON =
  `${GLYPH} class="epg-replay-glyph" ${HIDDEN}><path fill="currentColor" d="M2.9 13A9.1 9.1 0 1 0 12 3.9V.9L6.2 5.2 ` +
  '12 9.5v-3A6.5 6.5 0 1 1 5.5 13z"/></svg>';
/**
 * The second arrow is the first after half a turn: 3.4 9.7 becomes 20.6 14.3, and the relative
 * steps change their sign. A change to one has to be made to the other as well.
 */
export const SYNC_ICON = filled(
  '<path d="M3.4 9.7a8.9 8.9 0 0 1 14.89-3.99l1.77-1.77-.49 6.65-4.74-1.42 1.77-1.77a6.5 6.5 0 0 0-10.88 2.92z' +
    'M20.6 14.3a8.9 8.9 0 0 1-14.89 3.99l-1.77 1.77.49-6.65 4.74 1.42-1.77 1.77a6.5 6.5 0 0 0 10.88-2.92z"/>',
);
export const VOLUME_ICON = stroked(
  2,
  'round',
  '<path d="M3.5 9.3v5.4H7l5 4.3V5L7 9.3zM15.6 9a4.3 4.3 0 0 1 0 6M18.2 6.2a8.2 8.2 0 0 1 0 11.6"/>',
);
export const AUDIO_ICON = stroked(
  2,
  'round',
  '<path d="M4 16v-4a8 8 0 0 1 16 0v4"/><rect x="4" y="13.5" width="4" height="6.5" rx="1.6"/>' +
    '<rect x="16" y="13.5" width="4" height="6.5" rx="1.6"/>',
);
/**
 * `evenodd` makes holes of the keys, whichever way their outlines run. The size of 20 holds where
 * no style rule sets another; the shapes still count in 24.
 */
export const KEYBOARD_ICON = filled(
  '<path fill-rule="evenodd" d="M5 4h14a3 3 0 0 1 3 3v10a3 3 0 0 1-3 3H5a3 3 0 0 1-3-3V7a3 3 0 0 1 3-3z' +
    'M5.5 8.8V11h7V8.8zM14.8 8.8V11h3.7V8.8zM5.5 13.6v2.2h3.7v-2.2zM11.5 13.6v2.2h7v-2.2z"/>',
  `width="20" height="20" ${HIDDEN}`,
);
export const SUBTITLES_ICON = plain(
  '<rect x="2.5" y="5" width="19" height="14" rx="2.5"/><path d="M6.5 11.2h5M14.5 11.2h3M6.5 15h3M12.5 15h5"/>',
);
export const FULLSCREEN_ICON = stroked(
  2.2,
  'round',
  '<path d="M4 9V5a1 1 0 0 1 1-1h4M15 4h4a1 1 0 0 1 1 1v4M20 15v4a1 1 0 0 1-1 1h-4M9 20H5a1 1 0 0 1-1-1v-4"/>',
);
/**
 * A closed outline has corners but no line ends, so round joins are enough.
 */
export const MOON_ICON = stroked(
  2,
  'round-joins',
  '<path d="M20.3 14.4A8.6 8.6 0 1 1 9.6 3.7a6.9 6.9 0 0 0 10.7 10.7z"/>',
);

// Moving about

export const SEARCH_ICON = stroked(
  2,
  'round-caps',
  '<circle cx="10.5" cy="10.5" r="6.5"/><path d="M15.4 15.4l5.1 5.1"/>',
  '',
);
export const CHEVRON_LEFT_ICON = plain('<path d="M15 5l-7 7 7 7"/>');
export const BACK_ICON = stroked(
  2.4,
  'round',
  '<path d="M8.5 13.5L4 9l4.5-4.5M4 9h10.5a5.25 5.25 0 0 1 0 10.5H10"/>',
);
export const UP_DOWN_ICON = plain('<path d="M7 9.5l5-5 5 5M7 14.5l5 5 5-5"/>');
export const LEFT_RIGHT_ICON = plain('<path d="M9.5 7l-5 5 5 5M14.5 7l5 5-5 5"/>');
export const ARROW_UP_ICON = stroked(2.4, 'round', '<path d="M12 20V4.5M5.5 11L12 4.5l6.5 6.5"/>');
export const ARROW_DOWN_ICON = stroked(2.4, 'round', '<path d="M12 4v15.5M5.5 13l6.5 6.5 6.5-6.5"/>');
/**
 * The last three lines are only 0.5 long: with a width of 2 and round caps they show as dots 2.5
 * wide. Flat caps would make thin upright bars of them.
 */
export const LIST_ICON = stroked(
  2,
  'round-caps',
  '<path d="M9 6h11.5M9 12h11.5M9 18h11.5M4 6h.5M4 12h.5M4 18h.5"/>',
);
/**
 * The squares are 3 apart, but half of each stroke lies outside its square, so 1 remains visible
 * between them. A width of 3 would close the gap.
 */
export const GRID_ICON = stroked(
  2,
  'round-joins',
  '<rect x="4" y="4" width="6.5" height="6.5" rx="1"/><rect x="13.5" y="4" width="6.5" height="6.5" rx="1"/>' +
    '<rect x="4" y="13.5" width="6.5" height="6.5" rx="1"/><rect x="13.5" y="13.5" width="6.5" height="6.5" rx="1"/>',
);

// Settings and their categories

export const SETTINGS_ICON = stroked(
  2,
  'round',
  '<path d="M10.3 4.9l.12-2.37a9.6 9.6 0 0 1 3.16 0L13.7 4.9a7.3 7.3 0 0 1 2.11.88l1.76-1.6a9.6 9.6 0 0 1 2.25 2.25' +
    'l-1.6 1.76a7.3 7.3 0 0 1 .88 2.11l2.37.12a9.6 9.6 0 0 1 0 3.16l-2.37.12a7.3 7.3 0 0 1-.88 2.11l1.6 1.76' +
    'a9.6 9.6 0 0 1-2.25 2.25l-1.76-1.6a7.3 7.3 0 0 1-2.11.88l-.12 2.37a9.6 9.6 0 0 1-3.16 0l-.12-2.37' +
    'a7.3 7.3 0 0 1-2.11-.88l-1.76 1.6a9.6 9.6 0 0 1-2.25-2.25l1.6-1.76a7.3 7.3 0 0 1-.88-2.11l-2.37-.12' +
    'a9.6 9.6 0 0 1 0-3.16l2.37-.12a7.3 7.3 0 0 1 .88-2.11l-1.6-1.76a9.6 9.6 0 0 1 2.25-2.25l1.76 1.6' +
    'a7.3 7.3 0 0 1 2.11-.88z"/><circle cx="12" cy="12" r="3"/>',
);
export const GLOBE_ICON = plain(GLOBE_SHAPES);
/**
 * Brings its own line and colour, where `GLOBE_ICON` waits for style rules.
 */
export const GLOBE_OUTLINE_ICON = stroked(2, 'round', GLOBE_SHAPES);
/**
 * The two lamps are lines of 0.5, which look like dots only if the style rules give round caps.
 */
export const SERVER_ICON = plain(
  '<rect x="3" y="4" width="18" height="7" rx="2"/><rect x="3" y="13" width="18" height="7" rx="2"/>' +
    '<path d="M7 7.5h.5M7 16.5h.5"/>',
);
export const CALENDAR_ICON = plain(
  '<rect x="3.5" y="5" width="17" height="15.5" rx="2"/><path d="M3.5 10h17M8 3v4M16 3v4"/>',
);
export const SUN_ICON = plain(
  '<circle cx="12" cy="12" r="4"/><path d="M12 2.5v2M12 19.5v2M2.5 12h2M19.5 12h2M5.3 5.3l1.4 1.4' +
    'M17.3 17.3l1.4 1.4M18.7 5.3l-1.4 1.4M6.7 17.3l-1.4 1.4"/>',
);
/**
 * Only the top is a whole ellipse. The curves below are its front half, 8 to each side and 3 deep
 * like its radii, so they have to change with it.
 */
export const DATABASE_ICON = plain(
  '<ellipse cx="12" cy="5.8" rx="8" ry="3"/><path d="M4 5.8v12.4c0 1.66 3.58 3 8 3s8-1.34 8-3V5.8' +
    'M4 12c0 1.66 3.58 3 8 3s8-1.34 8-3"/>',
);
/**
 * The dot of the i is a line of 0.01: it needs round caps from the style rules to be seen.
 */
export const INFO_ICON = plain('<circle cx="12" cy="12" r="9"/><path d="M12 11v5.5M12 7.5h.01"/>');
export const LOCK_ICON = stroked(
  2,
  'round',
  '<rect x="5" y="10.5" width="14" height="10" rx="2"/><path d="M8 10.5v-3a4 4 0 0 1 8 0v3M12 14.5v2"/>',
);

// What can be done with a thing

export const CHECK_ICON = stroked(2.5, 'round', '<path d="M5 12.8l4.6 4.6L19.5 7"/>');
export const STAR_ICON = stroked(
  2,
  'round-joins',
  '<path d="M12 3.1l2.53 6.12 6.6.51-5.04 4.3 1.55 6.44L12 17l-5.64 3.47 1.55-6.44-5.04-4.3 6.6-.51z"/>',
);
export const HEART_PLUS_ICON = stroked(
  2,
  'round',
  '<path d="M12 20.3l-7.6-7.5A5 5 0 0 1 12 6.4a5 5 0 0 1 7.6 6.4zM12 9.8v5M9.5 12.3h5"/>',
);
export const EDIT_ICON = stroked(
  2,
  'round',
  '<path d="M4 20l1-4.6L16.2 4.2a1.8 1.8 0 0 1 2.6 0l1 1a1.8 1.8 0 0 1 0 2.6L8.6 19zM13.8 6.6l3.6 3.6"/>',
);
export const EYE_ICON = stroked(
  2,
  'round',
  '<path d="M2.5 12S6 5.5 12 5.5 21.5 12 21.5 12 18 18.5 12 18.5 2.5 12 2.5 12z"/><circle cx="12" cy="12" r="3"/>',
);
/**
 * Not `EYE_ICON` with a line across: the outline has gaps where the slash passes, at the upper
 * left and lower right, and only half of the pupil's ring is left. A new eye shape has to be drawn
 * in both.
 */
export const EYE_OFF_ICON = stroked(
  2,
  'round',
  '<path d="M4 4l16 16M9.9 5.8A9 9 0 0 1 12 5.5C18 5.5 21.5 12 21.5 12a16 16 0 0 1-2.9 3.6M6.3 7.4A15.6 15.6 0 0 0 2.5 12' +
    'S6 18.5 12 18.5a9 9 0 0 0 4.4-1.2M9.9 9.9a3 3 0 0 0 4.2 4.2"/>',
);
export const BOOKMARK_ICON = stroked(2, 'round-joins', `<path d="${BOOKMARK_OUTLINE}"/>`);
/**
 * The plus follows the outline's `z` in the same path; its absolute `M` makes it independent of
 * where the outline ends. It has open ends, hence 'round' instead of 'round-joins'.
 */
export const BOOKMARK_PLUS_ICON = stroked(
  2,
  'round',
  `<path d="${BOOKMARK_OUTLINE}M12 7v5.5M9.25 9.75h5.5"/>`,
);
/**
 * The characters are lines, not text, so no font changes them.
 */
export const UHD_ICON = stroked(
  2,
  'round',
  '<rect x="2.5" y="5" width="19" height="14" rx="2.5"/>' +
    '<path d="M9.6 15V9L6 13.2h5M14 9v6M17.8 9L14 12.6M15.3 11.6L17.8 15"/>',
);
/**
 * The sheet behind is an open line that ends at the edges of the front one, at 15.5 8.5 and 8.5
 * 15.5. As a whole rectangle it would show through, since nothing is filled.
 */
export const COPY_ICON = stroked(
  2,
  'round',
  '<rect x="8.5" y="8.5" width="12" height="12" rx="2"/>' +
    '<path d="M15.5 8.5v-3a2 2 0 0 0-2-2h-8a2 2 0 0 0-2 2v8a2 2 0 0 0 2 2h3"/>',
);
export const CLOCK_ICON = stroked(2, 'round', '<circle cx="12" cy="12" r="9"/><path d="M12 7v5l3.5 2"/>');
export const MINUS_CIRCLE_ICON = stroked(
  2.2,
  'round-caps',
  '<circle cx="12" cy="12" r="9"/><path d="M8 12h8"/>',
);
export const TRASH_ICON = stroked(
  2.1,
  'round',
  '<path d="M4 6.5h16M9 6.5v-2a1 1 0 0 1 1-1h4a1 1 0 0 1 1 1v2M6 6.5l.9 12.6a1.5 1.5 0 0 0 1.5 1.4h7.2' +
    'a1.5 1.5 0 0 0 1.5-1.4L18 6.5M10 10.5v6M14 10.5v6"/>',
);
export const BACKSPACE_ICON = stroked(
  2,
  'round',
  '<path d="M9 5h10.5A1.5 1.5 0 0 1 21 6.5v11a1.5 1.5 0 0 1-1.5 1.5H9l-6-7zM11.8 9.5l5 5M16.8 9.5l-5 5"/>',
);
export const DOWNLOAD_ICON = filled(
  '<path d="M10.8 3.5h2.4v7.6h3.5L12 16.2l-4.7-5.1h3.5zM4 15.5h2.4v3h11.2v-3H20v4.2a1.2 1.2 0 0 1-1.2 1.2H5.2' +
    'A1.2 1.2 0 0 1 4 19.7z"/>',
);
/**
 * `evenodd` cuts the arrow out of the cloud, so that the background shows through it.
 */
export const CLOUD_DOWNLOAD_ICON = filled(
  '<path fill-rule="evenodd" d="M6.8 19.8a5.2 5.2 0 0 1-.7-10.3 6.6 6.6 0 0 1 12.6 1.3 4.6 4.6 0 0 1-.9 9z' +
    'M10.9 9.6v4H8.2l3.8 4 3.8-4h-2.7v-4z"/>',
);

// Two looks each: css decides how "set" and "unset" differ.

export function bellIcon(set: boolean): string {
  return (
    `${GLYPH} class="epg-bell-glyph ${look(set)}" ${HIDDEN}><path fill="currentColor" d="M12 2.4a1.4 1.4 0 0 1 ` +
    '1.4 1.4v.6A6 6 0 0 1 18 10.2v4.2l1.7 2.4a.9.9 0 0 1-.7 1.4H5a.9.9 0 0 1-.7-1.4L6 14.4v-4.2a6 6 0 0 1 ' +
    '4.6-5.8v-.6A1.4 1.4 0 0 1 12 2.4zM9.6 19.5h4.8a2.4 2.4 0 0 1-4.8 0z"/></svg>'
  );
}

export function watchlistIcon(set: boolean): string {
  // Names neither fill nor stroke, so both looks need style rules for `watchlist-glyph`.
  return `${GLYPH} class="watchlist-glyph ${look(set)}" ${HIDDEN}><path d="${BOOKMARK_OUTLINE}"/></svg>`;
}

export function thumbIcon(up: boolean, set: boolean): string {
  // Down is the same hand after half a turn, not a mirror image: the cuff moves from the left to
  // the right.
  const turn = up ? '' : ' transform="rotate(180)"';
  return `${GLYPH} class="thumb-glyph ${look(set)}" ${HIDDEN}${turn}><path d="${THUMB_OUTLINE}"/></svg>`;
}

/**
 * The class that the style rules go by; exactly one of the two is there, so each look can have its
 * own rule.
 */
function look(set: boolean): string {
  return set ? 'set' : 'unset';
}
