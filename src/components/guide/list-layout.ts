/** The stations, and beside them what the selected one shows on the selected day. */

import { translate, translatePlural } from '../../i18n/translate';
import { channelStore } from '../../services/channels/channel-store';
import { clamp } from '../../services/clamp';
import { epgStore } from '../../services/guide/epg-store';
import { addGuideDays } from '../../services/guide/guide-clock';
import type { GuideChannelId, Programme } from '../../services/guide/guide-types';
import { streamKey } from '../../services/sources/stream-keys';
import { type ChannelVersionGroup, stationTitle } from '../../services/stations/station-versions';
import { isFavoriteStation, nowOn } from '../../services/stations/stations';
import { channelRow, emptyListMessage } from '../channels/channel-row';
import { html, type SafeMarkup } from '../toolkit/html';
import type { KeyAction } from '../toolkit/key-action';
import { LongList } from '../toolkit/long-list';
import { ControlKeys } from './control-keys';
import { dayBarMarkup, filterBarMarkup, outdatedMarkup, playlistTabsMarkup } from './guide-controls';
import { todayIndex } from './guide-days';
import { type GuideLayout, type GuideParts, PAGE_ROWS, ROW_STRIDE, ROWS_FADE } from './guide-layout';
import { emptyText, guideOf, withoutTwins } from './guide-model';
import { MarkedItem } from './marked-item';
import { programmeRows } from './programme-row';

/**
 * Stands in both `pitch` and `gap` of the programme list, since a row's pitch includes the space
 * after it.
 */
const PROGRAMME_GAP = 4;
/** Until a row is measured. */
const PROGRAMME_HEIGHT = 80;
/**
 * For a row with a description: its pitch is 108 + 4 = 112 px, against 80 + 4 = 84 px without one.
 */
const DESCRIBED_HEIGHT = 108;

/**
 * Each drawing runs `beforeDrawing`, `markup`, `afterDrawing`. The first brings `shown` and the
 * programme focus in line with the model, and the markup then only reads them. The selected
 * station and day live in the model; just the focus within the programmes is kept here.
 */
export class ListLayout implements GuideLayout {
  readonly lists: readonly LongList[];
  readonly hasOneBar = false;
  private readonly controls: ControlKeys;
  private readonly channels: LongList;
  private readonly programmes: LongList;
  private readonly programmeMark: MarkedItem;
  /** The programmes of the selected station that start on the selected day. */
  private shown: readonly Programme[] = [];
  /** The station and the day that `shown` belongs to, and whether there was anything. */
  private shownFor = '';
  /**
   * A position in `shown`. It is written by `noteFocus` alone, together with `focusedStart`, so
   * the two describe the same programme.
   */
  private focusProg = 0;
  /** The focus stays at this programme when others come in before it. */
  private focusedStart = 0;
  /**
   * Raised by `showNow` or by a change of station or day, and used up by the next `beforeDrawing`.
   */
  private pendingScrollToLive = false;

  constructor(private readonly parts: GuideParts) {
    const { container, model } = parts;
    const common = { root: () => container, fade: ROWS_FADE, assumedSize: 900, overscan: 8 };
    this.channels = new LongList({
      ...common,
      key: 'epg-channels-spacer',
      position: 'data-channel-pos',
      pitch: ROW_STRIDE,
      count: () => model.stations.length,
      // The model's getters search for the selected station anew at each access, so they are read
      // once here and not for every row.
      items: () => {
        const { stations, position: selected } = model;
        return (position, place) => this.channelMarkup(stations[position]!, position === selected, place);
      },
      // Rows are stations but keys belong to channels, hence the detour: from key to channel
      // index, and from there to the station's position.
      positionOfKey: (key) => model.selection.find(channelStore.indexOfKey(key)),
      focus: new MarkedItem(container, '.epg-channel-list .selected', (row) =>
        model.selectAt(Number(row.dataset.channelPos)),
      ),
    });
    this.programmeMark = new MarkedItem(
      container,
      '.epg-programme-item.focused',
      (row) => this.noteFocus(Number(row.dataset.progIdx)),
      () => model.hasFocus('programmes'),
    );
    // Its callbacks read `this.shown` when they are called, so they follow the array that
    // `followProgrammes` puts there.
    this.programmes = new LongList({
      ...common,
      key: 'epg-programmes-spacer',
      position: 'data-prog-idx',
      pitch: (position) =>
        (this.shown[position]!.description ? DESCRIBED_HEIGHT : PROGRAMME_HEIGHT) + PROGRAMME_GAP,
      gap: PROGRAMME_GAP,
      count: () => this.shown.length,
      items: () => {
        const { station } = model;
        if (!station) return () => null; // being looked for
        const drawRow = programmeRows(station.primary.channel);
        // No row has position -1, so none is marked while the focus is elsewhere.
        const focused = model.hasFocus('programmes') ? this.focusProg : -1;
        return (position, place) => drawRow(this.shown[position]!, position === focused, place);
      },
      // The start serves as key. That works because `withoutTwins` has removed neighbours with the
      // same start.
      positionOfKey: (key) => this.shown.findIndex(({ start }) => String(start) === key),
      focus: this.programmeMark,
    });
    this.lists = [this.channels, this.programmes];
    // Comes last because it is given this layout, whose lists have to be in place by then.
    this.controls = new ControlKeys(parts, this);
  }

  /**
   * Only leaves a note: `shown` may still belong to another day until the next drawing has fetched
   * the right programmes.
   */
  showNow(): void {
    this.pendingScrollToLive = true;
  }

  // Drawing

  beforeDrawing(): void {
    const { model, actions } = this.parts;
    // The timeline's focus area doesn't exist in this layout. It is turned into the stations
    // first, so that the next line can also move it on when no station is listed.
    if (model.focusCol === 'timeline') model.focusCol = 'channels';
    model.leaveEmptyStations('channels');
    const { station } = model;
    actions.loadArchiveAvailability(station?.primary.channel);
    this.channels.beforeDrawing(station && streamKey(station.primary.channel));
    this.followProgrammes();
    // Read after `followProgrammes`, which may raise the flag itself. Read earlier, a newly
    // selected station would reach its current programme one drawing late.
    const showsLive = this.pendingScrollToLive;
    this.pendingScrollToLive = false;
    // Has to precede `programmes.beforeDrawing`, which receives `focusedStart` as the key of the
    // focused row.
    if (showsLive) this.noteFocus(this.livePosition());
    this.programmes.beforeDrawing(model.hasFocus('programmes') ? String(this.focusedStart) : null);
    if (showsLive) this.programmes.center(this.focusProg);
  }

  afterDrawing(): void {
    this.channels.afterDrawing();
    this.programmes.afterDrawing();
  }

  /** Another station or day begins at what is on now, else at its first programme. */
  private followProgrammes(): void {
    // Fetches the programmes anew for each drawing, then settles the focus. `shownFor` tells a
    // real change of content from a mere update of the same list.
    const { station, days, selectedDay } = this.parts.model;
    const day = days[selectedDay];
    const id = guideOf(station);
    const isKnown = id !== null && day !== undefined;
    this.shown = isKnown ? withoutTwins(programmesOf(id, day)) : [];
    // The last part matters when a guide arrives late: for the same station and day the text goes
    // from "… false" to "… true", and the list starts at the current programme instead of staying
    // where the empty one was.
    const shownFor = `${station?.key} ${day} ${this.shown.length > 0}`;
    if (shownFor !== this.shownFor) {
      this.shownFor = shownFor;
      this.programmes.restart();
      // For today the position is left to `beforeDrawing`, which also centres it; other days start
      // at the top at once.
      if (selectedDay === todayIndex(days)) this.pendingScrollToLive = true;
      else this.noteFocus(0);
    }
    // If the focus was at position 2 and one programme came in before it, its start is now found
    // at 3 and the focus moves along. If that programme is gone, the old position is kept, within
    // the new length.
    const position = this.shown.findIndex(({ start }) => start === this.focusedStart);
    this.noteFocus(position >= 0 ? position : this.focusProg);
  }

  markup(): SafeMarkup {
    const { model, menu } = this.parts;
    const { station, stations } = model;
    // The side with the stations also holds the source tabs and the filters, so it counts as the
    // focused pane for all three.
    const isLeft = ['channels', 'playlists', 'filters'].some((area) => area === model.focusCol);
    const programCount =
      this.shown.length > 0 ? ` · ${translatePlural('epg.programCount', this.shown.length)}` : '';
    // The width for the numbers follows from the length of the whole channel list, not of the
    // group: 1250 channels give 4 digits, and the column stays the same from group to group.
    const digits = String(channelStore.channels.length).length;
    return html`<div class="epg epg-list runs-out" data-key="epg-list" style="--rows-fade:${ROWS_FADE}px;--number-digits:${digits}">
      <div class="epg-list-side ${isLeft ? 'pane-focused' : ''}" data-key="epg-list-side">
        ${playlistTabsMarkup(model)}
        ${filterBarMarkup(model, menu)}
        <div class="epg-list-count" data-key="epg-list-count">${translatePlural('channel.count', stations.length)}</div>
        <div class="epg-channel-list" id="epg-channels" data-key="epg-channels">${
          stations.length > 0
            ? this.channels.markup()
            : html`<p class="column-message">${model.selection.isSearching ? '' : translate(emptyListMessage(model.selection.source))}</p>`
        }</div>
      </div>
      <div class="epg-list-main" data-key="epg-list-main">
        <div class="epg-list-bar" data-key="epg-list-bar">
          ${dayBarMarkup(model, 'list')}
        </div>
        ${outdatedMarkup()}
        <div class="epg-list-heading" data-key="epg-list-heading">
          <span class="epg-list-facts"><bdi>${station && stationTitle(station)}</bdi>${programCount}</span>
          <span class="epg-legend is-past">${translate('epg.aired')}</span>
          <span class="epg-legend is-future">${translate('epg.upcoming')}</span>
        </div>
        <div class="epg-programmes-pane ${model.hasFocus('programmes') ? 'pane-focused' : ''}"
          id="epg-programmes" data-key="epg-programmes">${
            this.shown.length > 0
              ? this.programmes.markup()
              : html`<p class="epg-no-programmes ${model.hasFocus('programmes') ? 'focused' : ''}">${emptyText()}</p>`
          }</div>
      </div>
    </div>`;
  }

  /**
   * A station is drawn by its primary channel. The selected row stays marked as such when the
   * focus goes to the programmes; `focused` is added only while the stations have it.
   */
  private channelMarkup(station: ChannelVersionGroup, isSelected: boolean, place: SafeMarkup): SafeMarkup {
    const { channel, globalIndex: index } = station.primary;
    const hasFocus = isSelected && this.parts.model.hasFocus('channels');
    return channelRow(
      {
        channel,
        index,
        name: stationTitle(station),
        detail: nowOn(index)?.title,
        isFavorite: isFavoriteStation(index),
        states: `${isSelected ? 'selected' : ''} ${hasFocus ? 'focused' : ''}`,
      },
      html`data-key="${streamKey(channel)}" data-channel-idx="${index}" ${place}`,
    );
  }

  // The focus

  private noteFocus(position: number): void {
    // Positions from outside may lie beyond the ends, so they are limited here. With nothing
    // shown, the start falls back to 0.
    this.focusProg = clamp(position, 0, this.shown.length - 1);
    this.focusedStart = this.shown[this.focusProg]?.start ?? 0;
  }

  /** The programme on now, else the next one, else the last. */
  private livePosition(): number {
    // Relies on the programmes being in order. With ends at 10:00, 12:00 and 14:00, at 11:00 the
    // second is found; at 15:00 none is left and the last one is taken. In a gap the first with a
    // later end is the next to come.
    const now = Date.now();
    const next = this.shown.findIndex(({ stop }) => stop > now);
    return next >= 0 ? next : this.shown.length - 1;
  }

  /**
   * Changes only the model; the programmes follow with the next drawing.
   */
  selectDay(position: number): void {
    const { model } = this.parts;
    model.selectedDay = clamp(position, 0, model.days.length - 1);
  }

  /** Under the groups stand the stations, under the days the programmes. */
  enter(): void {
    // From the filters the way leads to the stations, if there are any; otherwise the focus stays.
    // From all other areas, the stations included, it leads to the programmes.
    const { model } = this.parts;
    if (model.focusCol === 'filters') {
      if (model.station) model.focusCol = 'channels';
      return;
    }
    model.focusCol = 'programmes';
    // Entering picks the programme afresh, so an earlier position in the list isn't returned to.
    this.noteFocus(model.selectedDay === todayIndex(model.days) ? this.livePosition() : 0);
  }

  // Keys

  handleAction(action: KeyAction): void {
    const { model, handlers } = this.parts;
    // Works from every focus area. The day is selected before the scroll is noted, and one drawing
    // then does both.
    if (action === 'green') {
      this.selectDay(todayIndex(model.days));
      this.showNow();
      handlers.onChange();
    } else if (model.focusCol === 'channels') {
      this.moveInChannels(action);
      handlers.onChange();
    } else if (model.focusCol === 'programmes') {
      this.moveInProgrammes(action); // within them only the mark moves
      // Leaving the programmes changes the marks of both panes, which moving the mark inside the
      // list can't do, so that needs a drawing.
      if (!model.hasFocus('programmes')) handlers.onChange();
    } else {
      this.controls.handleAction(action);
    }
  }

  private moveInChannels(action: KeyAction): void {
    const { model, menu, handlers } = this.parts;
    const { position } = model;
    // -1, for no station at all, leads up to the filters just like the first row.
    if (action === 'up' && position <= 0) model.focusFilter('group');
    else if (action === 'up') model.selectAt(position - 1);
    else if (action === 'down') model.selectAt(position + 1);
    else if (action === 'channel_up') model.selectAt(position - PAGE_ROWS);
    else if (action === 'channel_down') model.selectAt(position + PAGE_ROWS);
    else if (action === 'left') menu.openByLeft();
    else if (action === 'right') this.enter();
    else if (action === 'select') handlers.onPlayStation();
  }

  private moveInProgrammes(action: KeyAction): void {
    const { model } = this.parts;
    const { focusProg } = this;
    // Only a step up from the first programme leaves the list. A page up from position 3 stops at
    // 0, and where there are no days the focus goes to the reminders.
    if (action === 'up' && focusProg === 0) model.focusDays('legend');
    else if (action === 'up') this.moveProgrammeFocus(focusProg - 1);
    else if (action === 'down') this.moveProgrammeFocus(focusProg + 1);
    else if (action === 'channel_up') this.moveProgrammeFocus(focusProg - PAGE_ROWS);
    else if (action === 'channel_down') this.moveProgrammeFocus(focusProg + PAGE_ROWS);
    else if (action === 'left') model.focusCol = 'channels';
    else if (action === 'select') this.activateFocusedProgramme();
  }

  private moveProgrammeFocus(position: number): void {
    // The list moves the mark, and the mark's callback brings `focusProg` and `focusedStart` up to
    // date.
    this.programmes.focus(clamp(position, 0, this.shown.length - 1));
  }

  private activateFocusedProgramme(): void {
    const { model, actions } = this.parts;
    // Undefined when the day has no programmes; select then does nothing.
    const programme = this.shown[this.focusProg];
    if (model.station && programme) {
      void actions.activateProgramme(model.station.primary.globalIndex, programme);
    }
  }

  // The pointer

  /** The first click on a station selects it, the second plays it. */
  click(target: Element): void {
    const { model, handlers } = this.parts;
    const channel = target.closest<HTMLElement>('[data-channel-pos]');
    const row = target.closest<HTMLElement>('[data-prog-idx]');
    if (channel) {
      const position = Number(channel.dataset.channelPos);
      // Checked before the next two lines, which would make both conditions true for any click. A
      // click on the selected station while the programmes have the focus therefore only brings
      // the focus back.
      if (position === model.position && model.focusCol === 'channels') handlers.onPlayStation();
      model.focusCol = 'channels';
      model.selectAt(position);
    } else if (row) {
      model.focusCol = 'programmes';
      // One click is enough for a programme: it is noted as focused first, because activation goes
      // by `focusProg`.
      this.noteFocus(Number(row.dataset.progIdx));
      this.activateFocusedProgramme();
    }
  }

  /** The pointer is on a programme now. */
  hover(target: Element): void {
    const row = target.closest<HTMLElement>('[data-prog-idx]');
    // Passing over a station changes nothing: selecting it would exchange the programmes beside
    // it.
    if (!row) return;
    const { model, handlers } = this.parts;
    // Taken before the model changes. Within the pane moving the mark is enough; coming from
    // elsewhere, or from the tab bar, the panes have to be drawn anew.
    const hasPane = model.hasFocus('programmes');
    model.focusCol = 'programmes';
    model.isMarked = true;
    this.programmeMark.focus(row);
    if (!hasPane) handlers.onChange();
  }
}

/** Those that start on the day. After midnight also what is still on from the evening. */
function programmesOf(id: GuideChannelId, day: number): Programme[] {
  // The end is the start of the next guide day and not 24 hours later, as a day with a clock
  // change is shorter or longer.
  const starting = epgStore.getProgrammesStartingInRange(id, day, addGuideDays(day, 1));
  const current = epgStore.getNowPlaying(id);
  // At 00:15 a programme that began at 23:30 is put first on the new day, which keeps the order by
  // start. For tomorrow `day <= Date.now()` fails, so the current programme isn't added there. On
  // the evening's own day it is already among `starting`.
  return current && current.start < day && day <= Date.now() ? [current, ...starting] : starting;
}
