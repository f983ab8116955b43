/**
 * The rows of the timeline with the ruler above them. Moving the window shifts what is drawn, and draws only what
 * comes near; moving to another row changes only marks. That keeps a held key smooth.
 */

import { MINUTE } from '../../config/durations';
import { translate } from '../../i18n/translate';
import { platform } from '../../platform/platform';
import { isHighDensity } from '../../services/appearance/theme-service';
import { catchupAvailability } from '../../services/channels/catchup-availability';
import { channelStore } from '../../services/channels/channel-store';
import { epgStore } from '../../services/guide/epg-store';
import { formatClock, formatWeekdayDate, startOfGuideDay } from '../../services/guide/guide-clock';
import type { Programme } from '../../services/guide/guide-types';
import { reminderStore } from '../../services/reminders/reminder-store';
import { streamKey } from '../../services/sources/stream-keys';
import { type ChannelVersionGroup, stationTitle } from '../../services/stations/station-versions';
import { channelRow, emptyListMessage } from '../channels/channel-row';
import { query, queryAll } from '../toolkit/elements';
import { bellIcon, CHEVRON_LEFT_ICON, REPLAY_ICON } from '../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../toolkit/html';
import { LongList } from '../toolkit/long-list';
import { morph } from '../toolkit/morph';
import { ROW_STRIDE, ROWS_FADE } from './guide-layout';
import { emptyText, type GuideModel, guideOf, stateOf, withoutTwins } from './guide-model';
import { MarkedItem } from './marked-item';
import {
  alignToStep,
  cellBox,
  distanceOf,
  drawnPart,
  focusIndexAt,
  isNarrowCell,
  leadBeforeWindow,
  renderRange,
  TIMELINE,
  windowEnd,
} from './timeline-window';

/** Moves that follow each other faster than this don't glide: a held key would only drag the picture behind it. */
const GLIDE_GAP_MS = 200;

/**
 * Draws at three levels: markup() builds everything, slide() shifts and completes the rows that
 * are there, and markFocus() changes only classes. The owner sets tlStart and tlTime first and
 * then calls these. The origin must stay the same while cells are on the screen: slide() shifts
 * the lanes by it but doesn't rewrite the left edge of a kept cell, so another origin needs a full
 * drawing.
 */
export class TimelineGrid {
  readonly rows: LongList;
  private readonly selected: MarkedItem;
  /** Where the window starts. */
  tlStart = 0;
  /** The moment that has the focus, always inside the window. */
  tlTime = 0;
  /** Drawn positions count from here, so that a moving window only shifts them. */
  origin = 0;
  /**
   * The window start that the screen shows, which lags behind tlStart until markup() or slide()
   * has run.
   */
  private drawnStart = 0;
  private slidAt = 0;
  private isHeld = false;

  constructor(
    private readonly container: HTMLElement,
    private readonly model: GuideModel,
  ) {
    // Marking a row also selects its station in the model, by the position that the row carries in
    // data-tl-pos. No test for being here is passed, so the selected row counts as focused even
    // while the focus is elsewhere in the guide.
    this.selected = new MarkedItem(container, '.epg-tl-row.selected', (row) =>
      model.selectAt(Number(row.dataset.tlPos)),
    );
    this.rows = new LongList({
      root: () => container,
      key: 'epg-tl-spacer',
      position: 'data-tl-pos',
      pitch: ROW_STRIDE,
      fade: ROWS_FADE,
      assumedSize: 700,
      overscan: 4,
      count: () => model.stations.length,
      // Stations and selection are read once per drawing, then used for each row. The positions
      // handed in must be below count(), since a station is taken for granted there.
      items: () => {
        const { stations, position: selected } = model;
        return (position, place) => this.rowMarkup(stations[position]!, position === selected, place);
      },
      // Undoes keyOf(): without its prefix the key is a stream key, which leads to the channel's
      // index and from there to its place in the current selection. Change the prefix in both
      // places or rows won't be found again.
      positionOfKey: (key) => model.selection.find(channelStore.indexOfKey(key.replace('tl:', ''))),
      focus: this.selected,
    });
  }

  /** The programmes of the selected station between two times. */
  programmesBetween(from: number, to: number): Programme[] {
    return timelineProgrammes(this.model.station, from, to);
  }

  get focusedProgramme(): Programme | undefined {
    // Looks only at the window itself, not at the wider range that is drawn. Undefined means that
    // the selected row has no programme there to focus.
    return this.focusedIn(this.programmesBetween(this.tlStart, windowEnd(this.tlStart)));
  }

  /** Before the whole view is drawn anew. */
  beforeDrawing(): void {
    const { station } = this.model;
    this.rows.beforeDrawing(station && keyOf(station));
  }

  markup(): SafeMarkup {
    const { model, tlStart } = this;
    // Must come before drawnStart is set: canGlide() measures the distance from the old start,
    // which would be 0 afterwards.
    const isGliding = this.canGlide() && !this.isHeld;
    this.drawnStart = tlStart;
    const message = model.selection.isSearching ? '' : translate(emptyListMessage(model.selection.source));
    return html`<div class="epg-tl-grid ${isGliding ? 'epg-tl-gliding' : ''}" data-key="epg-tl-grid">
      <div class="epg-tl-ruler" data-key="epg-tl-ruler">${this.rulerMarkup()}</div>
      <div class="epg-tl-rows" id="epg-tl-rows" data-key="epg-tl-rows">${
        model.station ? this.rows.markup() : html`<p class="column-message">${message}</p>`
      }</div>
    </div>`;
  }

  /** Shows the window where it is now. False when it went too far: then the whole view is to be drawn. */
  slide(): boolean {
    const { container, tlStart } = this;
    const ruler = query('.epg-tl-ruler', container);
    // Nothing has been drawn yet, so there is nothing to shift.
    if (!ruler) return false;
    if (tlStart === this.drawnStart) return true;
    if (!this.canGlide()) return false;
    const { from, to } = renderRange(tlStart);
    const earlier = Math.min(tlStart, this.drawnStart);
    // Only now, since the checks above compare with the start that was drawn before.
    this.drawnStart = tlStart;
    const now = performance.now();
    // Two moves 120 ms apart count as a held key and jump; after a pause of 300 ms the next one
    // glides. The answer is kept, because markup() uses it too.
    this.isHeld = now - this.slidAt < GLIDE_GAP_MS;
    this.slidAt = now;
    // The class is set before any lane moves, so that the shift below already happens with it.
    ruler.parentElement!.classList.toggle('epg-tl-gliding', !this.isHeld);
    morph(ruler, this.rulerMarkup());
    for (const row of queryAll('.epg-tl-row', container)) this.slideRow(row, from, to, earlier);
    return true;
  }

  /** Without scrolling. */
  select(row: HTMLElement): void {
    this.selected.focus(row);
  }

  /** Marks what has the focus now. */
  markFocus(): void {
    const { container, model } = this;
    // Old marks go first, in all rows, because the focus may have left a row that is still drawn.
    // When the timeline doesn't have the focus, this is all that happens.
    for (const marked of queryAll('.epg-tl-track .focused', container)) marked.classList.remove('focused');
    const row = query('.epg-tl-row.selected', container);
    const start = this.focusedProgramme?.start;
    // The cell is found by the start written in cellMarkup(). In a gap the notice takes the mark
    // instead. The row is found by its class, so the selection must be marked before this runs.
    const mark = start === undefined ? '.epg-tl-empty' : `[data-tl-start="${start}"]`;
    if (row && model.hasFocus('timeline')) query(mark, row)?.classList.add('focused');
  }

  /** Only near what is drawn; and a very fine screen is too much to move smoothly. */
  private canGlide(): boolean {
    return Math.abs(this.tlStart - this.drawnStart) <= TIMELINE.MARGIN_MIN * MINUTE && !isHighDensity();
  }

  /**
   * Brings one drawn row to the new window: shifts its lane, drops cells that are out of range,
   * adds those that came into it and then settles the notice. It sets no focus; markFocus() has to
   * follow for that.
   */
  private slideRow(row: HTMLElement, from: number, to: number, earlier: number): void {
    const station = this.model.stations[this.rows.positionOf(row)];
    const lane = query('.epg-tl-lane', row);
    if (!station || !lane) return;
    lane.style.cssText = this.laneStyle;
    const programmes = timelineProgrammes(station, from, to);
    let first = Number.POSITIVE_INFINITY;
    let last = Number.NEGATIVE_INFINITY;
    // Copied to an array because children is a live collection: removing a cell while walking it
    // would skip the next one.
    for (const cell of [...lane.children] as HTMLElement[]) {
      const start = Number(cell.dataset.tlStart);
      const stop = Number(cell.dataset.tlStop);
      // A cell that merely touches the range is out as well: one that stops exactly at its
      // beginning goes.
      if (stop <= from || start >= to) {
        cell.remove();
        continue;
      }
      first = Math.min(first, start);
      last = Math.max(last, start);
      if (start < this.tlStart || stop > earlier) this.pin(cell, { start, stop });
    }
    const markup = (isNew: (start: number) => boolean) =>
      html`${programmes.filter(({ start }) => isNew(start)).map((programme) => this.cellMarkup(station, programme, false))}`;
    // With kept cells starting at 10:00 and 11:00 and programmes at 9:00, 10:00, 11:00 and 12:00,
    // the first goes in front and the last behind, so nothing is drawn twice. If no cell was kept,
    // last is still minus infinity: this line then adds nothing and the next one adds them all, in
    // order.
    lane.insertAdjacentHTML('afterbegin', markup((start) => start < first && last > 0).value);
    lane.insertAdjacentHTML('beforeend', markup((start) => start > last).value);
    const notice = query('.epg-tl-empty', row);
    // The notice stands beside the lane, not in it, so it doesn't shift along with the programmes.
    // It is there just when the row has nothing that could take the focus.
    if (this.focusedIn(programmes)) notice?.remove();
    else if (!notice) lane.insertAdjacentHTML('afterend', emptyMarkup(false).value);
  }

  private pin(cell: HTMLElement, span: Pick<Programme, 'start' | 'stop'>): void {
    const { classes, style } = this.pinOf(span);
    cell.classList.toggle('clipped', classes.includes('clipped'));
    cell.classList.toggle('narrow', classes.includes('narrow'));
    const text = cell.firstElementChild as HTMLElement;
    // Written only when it differs, to spare the browser needless style work over many cells. The
    // text from pinOf() has the form in which a browser gives cssText back; written differently,
    // it would never compare equal.
    if (text.style.cssText !== style) text.style.cssText = style;
  }

  /** The text of a programme that began before the window stands at the window's edge. */
  private pinOf(span: Pick<Programme, 'start' | 'stop'>): { classes: string; style: string } {
    const { tlStart } = this;
    const narrow = isNarrowCell(span, tlStart) ? 'narrow' : '';
    // A programme that starts exactly at the window's edge needs no shift, and one that has ended
    // by then has no text to keep in view.
    if (span.start >= tlStart || span.stop <= tlStart) return { classes: narrow, style: '' };
    const part = drawnPart(span, this.origin);
    const lead = distanceOf(leadBeforeWindow(part, tlStart), 0);
    // What is left of the cell inside the window. A cell 300 px wide with 100 px before the edge
    // has its text moved by 100 px and limited to 200 px; it never goes below 0.
    const width = Math.max(0, cellBox(part, tlStart).width - lead);
    return {
      classes: `clipped ${narrow}`,
      style: `transform: translateX(${lead}px); width: ${width}px;`,
    };
  }

  /** How far what is drawn is shifted to stand in the window. */
  private get laneStyle(): string {
    // Negative because a later window moves the picture to the left: 240 px past the origin gives
    // translateX(-240px). The ruler and the rows use the same shift, which keeps the ticks above
    // their cells.
    return `transform: translateX(${-distanceOf(this.tlStart, this.origin)}px);`;
  }

  /** The day, the half hours, and the line at the current time, which runs down over all rows. */
  private rulerMarkup(): SafeMarkup {
    const { weekday, date } = formatWeekdayDate(this.tlStart);
    const { from, to } = renderRange(this.tlStart);
    const now = Date.now();
    const place = (time: number) => `left:${distanceOf(time, this.origin)}px`;
    const ticks: SafeMarkup[] = [];
    for (let time = alignToStep(from); time < to; time += TIMELINE.STEP_MIN * MINUTE) {
      // The tick at 20:00 loses its label between 19:55 and 20:16, where the label of the current
      // time would run into it. The tick itself stays.
      const isCovered = now > time - 5 * MINUTE && now < time + 16 * MINUTE; // by the current time
      ticks.push(
        html`<div class="epg-tl-tick ${time === startOfGuideDay(time) ? 'is-midnight' : ''}" data-key="tick:${time}" style="${place(time)}">${isCovered ? null : formatClock(time)}</div>`,
      );
    }
    const line =
      now >= from && now < to
        ? html`<div class="epg-tl-now" data-key="epg-tl-now" style="${place(now)}"><span>${formatClock(now)}</span></div>`
        : null;
    // The day and the arrows are outside the lane, so they stay in place while the ticks shift.
    return html`<div class="epg-tl-day">${weekday} ${date}</div>
      <div class="epg-tl-ruler-track"><div class="epg-tl-lane" style="${this.laneStyle}">${ticks}${line}</div></div>
      ${platform.pointer ? pageArrows() : null}`;
  }

  private rowMarkup(station: ChannelVersionGroup, isSelected: boolean, place: SafeMarkup): SafeMarkup {
    // Two numbers are in play: this index is the channel's place among all channels, while
    // data-tl-pos is the row's place in the list of stations.
    const { channel, globalIndex: index } = station.primary;
    const { from, to } = renderRange(this.tlStart);
    const programmes = timelineProgrammes(station, from, to);
    const hasFocus = isSelected && this.model.hasFocus('timeline');
    // Asked for each row, not just the selected one, because it also decides whether the row shows
    // the notice. The comparison by identity below works because the result comes from this same
    // array.
    const focused = this.focusedIn(programmes);
    const cells = programmes.map((programme) =>
      this.cellMarkup(station, programme, hasFocus && programme === focused),
    );
    return html`<div class="epg-tl-row ${isSelected ? 'selected' : ''}" data-key="${keyOf(station)}" ${place}>
      ${channelRow({ channel, index, name: stationTitle(station), hasLetter: true }, html`data-tl-channel="${index}"`)}
      <div class="epg-tl-track"><div class="epg-tl-lane" style="${this.laneStyle}">${cells}</div>${
        focused ? null : emptyMarkup(hasFocus)
      }</div>
    </div>`;
  }

  private cellMarkup(
    { primary: { channel } }: ChannelVersionGroup,
    programme: Programme,
    isFocused: boolean,
  ): SafeMarkup {
    const { start, stop, title } = programme;
    // pinOf() cuts the programme by the same origin, so the shift of the text counts from this
    // cell's left edge.
    const part = drawnPart(programme, this.origin);
    const { left, width } = cellBox(part, this.origin);
    const { classes, style } = this.pinOf(programme);
    const now = Date.now();
    const state = stateOf(programme, now);
    // Counted from the drawn edge of the cell, not from the programme's start, which may lie
    // before it.
    const elapsed = state === 'live' ? `;--elapsed:${distanceOf(now, part.start)}px` : '';
    let glyph = '';
    if (state === 'past' && catchupAvailability.isAvailable(channel, start)) glyph = REPLAY_ICON;
    if (state === 'future' && reminderStore.has(streamKey(channel), start)) glyph = bellIcon(true);
    // slideRow() and markFocus() read the two times back from these attributes, and pin() expects
    // the text to be the first element in the cell.
    return html`<div class="epg-tl-cell state-${state} ${classes} ${isFocused ? 'focused' : ''}" data-key="${start}"
      data-focusable data-click-once data-tl-start="${start}" data-tl-stop="${stop}" style="left:${left}px;width:${width}px${elapsed}"><div
        class="epg-tl-text" style="${style}"><div class="epg-tl-title" dir="auto">${title}</div><div
        class="epg-tl-time">${raw(glyph)}${formatClock(start)}</div></div></div>`;
  }

  /** Of the programmes of a row, the one that has the focus when the row is selected. */
  private focusedIn(programmes: readonly Programme[]): Programme | undefined {
    const { tlStart } = this;
    const end = windowEnd(tlStart);
    // With a window from 20:00, a programme from 19:30 to 20:00 is out and one that stops at 20:05
    // is in. When none is shown, the index below finds nothing and the result is undefined.
    const shown = programmes.filter(({ start, stop }) => start < end && stop > tlStart);
    return shown[focusIndexAt(shown, this.tlTime)];
  }
}

/** For the pointer: most mice have no wheel for the way to the side. */
function pageArrows(): SafeMarkup {
  // Both directions use the same icon and differ by data-tl-page. The tabindex keeps the buttons
  // out of the tab order.
  const arrow = (direction: -1 | 1) => html`<button type="button" class="epg-tl-page" tabindex="-1"
    data-tl-page="${direction}"
    aria-label="${translate(direction < 0 ? 'common.previous' : 'common.next')}">${raw(CHEVRON_LEFT_ICON)}</button>`;
  return html`${arrow(-1)}${arrow(1)}`;
}

function keyOf({ primary }: ChannelVersionGroup): string {
  return `tl:${streamKey(primary.channel)}`;
}

function emptyMarkup(hasFocus: boolean): SafeMarkup {
  return html`<div class="epg-tl-empty ${hasFocus ? 'focused' : ''}"><span>${emptyText()}</span></div>`;
}

function timelineProgrammes(station: ChannelVersionGroup | undefined, from: number, to: number): Programme[] {
  // A station without a guide, or no station at all, has no programmes. Drawing, sliding and
  // focusing all get their lists here, so they agree on which twins are left out.
  const id = guideOf(station);
  return id === null ? [] : withoutTwins(epgStore.getProgrammesIntersectingRange(id, from, to));
}
