/** All that the application can show: how one sees that it does, and what leads there. */

export const PLACES: Readonly<Record<string, string>> = {
  'live list': '#view-channels .channel-row',
  'channel editor': '#view-channels .hint-bar',
  'choice of versions': '.channel-version-list',
  'menu of actions': '.action-menu',
  'full screen': '#view-player',
  'player display': '#player-osd .osd-buttons',
  'player sidebar': '#player-sidebar',
  'player menu': '#player-menu',
  'subtitle search': '#subtitle-search',
  'subtitle timing': '#subtitle-offset',
  'episodes in the player': '.episode-panel',
  'guide as timeline': '.epg-tl-row',
  'guide as list': '.epg-list',
  'groups of the guide': '.epg-group-options',
  'question to resume': '.catchup-resume-prompt, .resume-choice-panel',
  'call of a reminder': '.reminder-prompt',
  'films: home': '#view-movies .gh-rows-view',
  'films: categories': '#view-movies .catalog-browse',
  "film's page": '#view-movies .detail-scroll',
  'series: home': '#view-series .gh-rows-view',
  'series: categories': '#view-series .catalog-browse',
  "series' page": '#view-series .detail-scroll',
  'choice of genres': '.gh-picker-panel',
  "person's titles": '.person-panel',
  trailer: '.trailer-player',
  'search results': '#view-search :is(.found-channel, .found-programme, .title-card)',
  reminders: '#view-reminders',
  'setup questions': '.checklist-picker',
  'PIN question': '.pin-prompt',
  'question to confirm': '.confirmation-prompt:not(.pin-prompt)',
  accounts: '.account-menu',
  ...Object.fromEntries(
    settingsCategories().map((id) => [`settings: ${id}`, `.active[data-settings-target="${id}"]`]),
  ),
};

/**
 * These steps go on from a way that already plays something; they name no section, so they can't
 * stand in `WAYS` alone. The longest way goes through them twice: once to choose English, then
 * again to reach `__subs_offset__`.
 */
const SUBTITLE_MENU = ['up', '[data-osd-button="subtitles"]'];
/**
 * Six steps, which are a way of their own and also the start of two longer ones: seven steps to
 * the online search, ten to the timing. A step that no longer fits the page therefore breaks all
 * three.
 */
const SUBTITLES = ['movies', 'down', 'ok', '.detail-button.is-main', ...SUBTITLE_MENU];

/** A section, then what is clicked or pressed there. Random presses go on from the end. */
export const WAYS: readonly (readonly string[])[] = [
  ['live'],
  ['movies'],
  ['live', '.channel-row', 'ok', 'ok'],
  ['series'],
  ['search'],
  ['epg'],
  ['movies', 'down', 'right', 'ok'],
  ['live', '.channel-row', 'ok', 'ok', 'up', '[data-osd-button="channels"]'],
  ['series', 'down', 'ok'],
  ['epg', '[data-epg-layout]'],
  ['movies', 'down', 'ok', '[data-trailer]'],
  ['live', 'yellow'],
  ['movies', 'down', 'right', 'right', 'ok', '.detail-button.is-main'],
  ['settings', '#run-setup'],
  ['epg', 'left', 'left', 'left', 'left', 'left', 'ok'],
  ['series', 'down', 'right', 'ok', '.episode-row', 'up', '[data-osd-button="episodes"]'],
  ['search'],
  ['epg', '[data-epg-reminders]'],
  SUBTITLES,
  ['epg', '[data-epg-group-toggle]'],
  ['movies', '.account-button'],
  ['settings', '[data-settings-target="parental"]', '[data-parental="set-pin"]'],
  ['movies', 'down', 'left', '[data-hero-action="genre"]'],
  ['series', 'down', 'left', '[data-hero-action="browse"]'],
  [...SUBTITLES, '[data-menu-action]:has-text("Search online")'],
  ['movies', 'down', 'left', '[data-hero-action="browse"]'],
  [
    ...SUBTITLES,
    '[data-menu-action]:has-text("English")',
    ...SUBTITLE_MENU,
    '[data-menu-action="__subs_offset__"]',
  ],
  ...settingsCategories().map((id) => ['settings', `[data-settings-target="${id}"]`, 'right']),
];

/**
 * Both `PLACES` and `WAYS` call this while the module loads, above its own text. That works
 * because a function declaration is hoisted; as a `const` arrow function it would throw there.
 * Each id yields a place and a way: `guide` becomes the place `settings: guide`, seen when
 * `.active[data-settings-target="guide"]` matches, and a way that clicks the same target and then
 * presses right.
 */
function settingsCategories(): string[] {
  // The order here is the order of the last ways in `WAYS`. An id that the page doesn't have gives
  // a place that is never seen, and the evening ends with it in the list of places not shown.
  return [
    ...['general', 'sources', 'guide', 'appearance', 'playback'],
    ...['subtitles', 'parental', 'data', 'about'],
  ];
}
