/** How each kind of result looks: a channel, a programme, a title. */

import type { MessageKey } from '../../i18n/messages/en';
import { translate } from '../../i18n/translate';
import type { CatalogKind } from '../../services/catalog/catalog-entry';
import type { TitleGroup } from '../../services/catalog/title-group';
import { catchupAvailability } from '../../services/channels/catchup-availability';
import { channelStore } from '../../services/channels/channel-store';
import { formatClock, formatWeekdayDate } from '../../services/guide/guide-clock';
import type { Channel } from '../../services/playlist/channel';
import { reminderStore } from '../../services/reminders/reminder-store';
import type { SearchResults } from '../../services/search/search-results';
import type { SearchedProgramme } from '../../services/search/searched-programmes';
import { streamKey } from '../../services/sources/stream-keys';
import { isFavoriteStation, nowOn, stationName } from '../../services/stations/stations';
import { titleCard } from '../catalog/title-card';
import { channelPlate } from '../channels/channel-logos';
import { channelRow } from '../channels/channel-row';
import { stateOf } from '../guide/guide-model';
import { html, type SafeMarkup } from '../toolkit/html';
import { channelRegion } from './channel-region';

/**
 * Taken from the shape of the search results, so a kind added there has to get its entry in the
 * table below before this compiles.
 */
export type ResultKind = keyof SearchResults;
export type ResultOf<Kind extends ResultKind> = SearchResults[Kind]['items'][number];

/** How results of a kind are called, told apart and drawn. */
export interface ResultCards<T> {
  label: MessageKey;
  keyOf(item: T): string;
  draw(item: T, place: SafeMarkup): SafeMarkup;
}

/** What can be shown as a whole, in a grid. */
export type GridKind = CatalogKind | 'channels';

/** The texts of programmes' rows that OK answers in different ways. */
export type ProgrammeAction = 'liveNow' | 'reminderSet' | 'setReminder' | 'catchUp' | 'openChannel';

/**
 * Each key begins with its kind, such as "movies:" or "channel:", because the view finds the
 * result behind a focused element by comparing data-key with the keys of all four kinds. A prefix
 * shared by two kinds could make one press of OK open two things.
 */
export const RESULTS: { [Kind in ResultKind]: ResultCards<ResultOf<Kind>> } = {
  movies: titleCards('movies'),
  series: titleCards('series'),
  channels: { label: 'common.channels', keyOf: channelKey, draw: foundChannel },
  programmes: {
    label: 'search.programs',
    // The start and the channel are both needed: one channel has many programmes, and many
    // channels begin one at the same minute.
    keyOf: ({ channel, programme }) => `programme:${programme.start}:${streamKey(channel)}`,
    draw: foundProgramme,
  },
};

/** Channels one below the other. */
export const CHANNEL_ROWS: ResultCards<Channel> = { ...RESULTS.channels, draw: foundChannelRow };

/**
 * Makes the cards for films or series. The kind goes into both the key and the label, so a film
 * and a series whose groups have the same key still differ.
 */
function titleCards(kind: CatalogKind): ResultCards<TitleGroup> {
  const keyOf = ({ key }: TitleGroup) => `${kind}:${key}`;
  return {
    label: `common.${kind}`,
    keyOf,
    // The key is written with the same function that later looks it up; a key put together
    // differently here would leave the card without an answer to OK.
    draw: (title, place) =>
      titleCard(title, {
        attributes: html`data-key="${keyOf(title)}" ${place}`,
        hasVersionCount: true,
        hasYear: true,
        isNear: true,
      }),
  };
}

function channelKey(channel: Channel): string {
  return `channel:${streamKey(channel)}`;
}

/**
 * Draws a channel as a card for the rail and the grid, with its region as a line of its own. That
 * line stays in the markup, empty, when the region isn't known.
 */
function foundChannel(channel: Channel, place: SafeMarkup): SafeMarkup {
  const index = channelStore.placeOf(channel);
  const name = stationName(index);
  return html`<div class="found-channel focus-on-picture" data-focusable data-key="${channelKey(channel)}" ${place}>
    ${channelPlate(channel, name, undefined, true)}
    <div class="found-channel-name" dir="auto">${name}</div>
    <div class="found-channel-region">${channelRegion(channel)}</div>
  </div>`;
}

function foundChannelRow(channel: Channel, place: SafeMarkup): SafeMarkup {
  const index = channelStore.placeOf(channel);
  // An empty region adds nothing to the object below, so such a row has no badge at all instead of
  // one without text.
  const region = channelRegion(channel);
  return channelRow(
    {
      channel,
      index,
      name: stationName(index),
      detail: nowOn(index)?.title,
      isFavorite: isFavoriteStation(index),
      ...(region && { badge: { text: region } }),
    },
    html`data-key="${channelKey(channel)}" ${place}`,
  );
}

function foundProgramme(found: SearchedProgramme, place: SafeMarkup): SafeMarkup {
  const { channel, programme } = found;
  const { start, title, category } = programme;
  const name = stationName(channelStore.placeOf(channel));
  const { weekday, date } = formatWeekdayDate(start);
  // Worked out once for the whole row, so the live mark and the text of the action can't disagree
  // when the programme begins during drawing.
  const action = programmeAction(found);
  // Parts that are empty or missing are left out before joining: a station "One" without a region
  // and with the category "News" reads "One · News", with no separator left over.
  return html`<div class="found-programme ${action === 'liveNow' ? 'is-live' : ''}" data-focusable data-click-once
    data-key="${RESULTS.programmes.keyOf(found)}" ${place}>
    <div class="found-programme-when"><span>${weekday} ${date}</span><b>${formatClock(start)}</b></div>
    ${channelPlate(channel, name, undefined, true)}
    <div class="found-programme-texts">
      <div class="found-programme-title" dir="auto">${title}</div>
      <div class="found-programme-channel">${[name, channelRegion(channel), category].filter(Boolean).join(' · ')}</div>
    </div>
    <span class="found-programme-action">${translate(`search.${action}`)}</span>
  </div>`;
}

/** What OK does with it, as its row says. */
export function programmeAction({ channel, programme }: SearchedProgramme): ProgrammeAction {
  const { start } = programme;
  // Decided by the clock at the time of the call. The row calls this when it is drawn and the view
  // again when OK is pressed, so a row is right until the programme begins or ends; the view
  // redraws each minute to keep the two together.
  switch (stateOf(programme, Date.now())) {
    case 'live':
      return 'liveNow';
    case 'future':
      // A reminder belongs to a stream and a start time, so the same programme at another hour
      // still offers to set one.
      return reminderStore.has(streamKey(channel), start) ? 'reminderSet' : 'setReminder';
    case 'past':
      // A past programme without an archive falls back to its channel, which the view then plays
      // live.
      return catchupAvailability.isAvailable(channel, start) ? 'catchUp' : 'openChannel';
  }
}
