/** One row for each station, with its programmes side by side in time. The focus is a moment: it stays when rows change. */

import { DAY, MINUTE } from '../../config/durations';
import { clamp } from '../../services/clamp';
import { addGuideDays, startOfGuideDay } from '../../services/guide/guide-clock';
import { query } from '../toolkit/elements';
import { html, type SafeMarkup } from '../toolkit/html';
import type { KeyAction } from '../toolkit/key-action';
import type { WheelTurn } from '../toolkit/key-input';
import type { LongList } from '../toolkit/long-list';
import { morph } from '../toolkit/morph';
import { WheelNotches, wheelDeltaPixels } from '../toolkit/wheel-notches';
import { ControlKeys } from './control-keys';
import { dayBarMarkup, filterBarMarkup, outdatedMarkup, playlistTabsMarkup } from './guide-controls';
import { type GuideLayout, type GuideParts, PAGE_ROWS, ROWS_FADE } from './guide-layout';
import { timelineDetailMarkup } from './timeline-details';
import { TimelineGrid } from './timeline-grid';
import {
  alignToStep,
  defaultWindowStart,
  renderRange,
  TIMELINE,
  windowEnd,
  windowStartFor,
} from './timeline-window';

/**
 * Half an hour in milliseconds, the distance of one arrow press without a neighbour, of one wheel
 * notch, and the unit of a page.
 */
const STEP = TIMELINE.STEP_MIN * MINUTE;
/** Of the window: what was at its end is then at its start. */
const PAGE_STEPS = Math.floor(TIMELINE.WINDOW_MIN / TIMELINE.STEP_MIN) - 1;

/**
 * The grid holds the state: tlStart is where the window begins, tlTime is the moment in focus, and
 * in this class setWindow is the one place that writes either. A full drawing runs beforeDrawing,
 * markup and afterDrawing. Small moves avoid it: refocusTimeline marks the focused cell and renews
 * the details, and handlers.onChange is called when that is not enough.
 */
export class TimelineLayout implements GuideLayout {
  readonly lists: readonly LongList[];
  readonly hasOneBar = true;
  private readonly controls: ControlKeys;
  private readonly grid: TimelineGrid;
  private readonly wheel = new WheelNotches();
  /** The next drawing puts window and focus at now. */
  private isNowWanted = true;

  constructor(private readonly parts: GuideParts) {
    // The grid comes first because lists is taken from it, and ControlKeys is handed this layout
    // itself, so by then both are in place.
    this.grid = new TimelineGrid(parts.container, parts.model);
    this.lists = [this.grid.rows];
    this.controls = new ControlKeys(parts, this);
  }

  /**
   * Sets a flag and draws nothing: beforeDrawing acts on it, so a caller that wants to see the
   * change has to ask for a drawing, as the green key does.
   */
  showNow(): void {
    this.isNowWanted = true;
  }

  // Drawing

  beforeDrawing(): void {
    const { model, actions } = this.parts;
    const { grid } = this;
    // Those two columns do not exist here, so a focus left in one of them would belong to nothing
    // on the screen.
    if (model.focusCol === 'channels' || model.focusCol === 'programmes') model.focusCol = 'timeline';
    model.leaveEmptyStations('timeline');
    if (this.isNowWanted) {
      const now = Date.now();
      // setWindow clears isNowWanted, so the flag can be decided again only after this call. If
      // the loaded days end at midnight and it is 00:10, the time is clamped to 23:59, differs
      // from now, and the next drawing tries again.
      this.setWindow(defaultWindowStart(now), now);
      grid.origin = grid.tlStart;
      this.isNowWanted = grid.tlTime !== now; // an old guide ends before: the new one is on its way
    }
    // The result is not needed: a drawing is under way and will show the changed day anyway.
    this.followDay();
    actions.loadArchiveAvailability(model.station?.primary.channel);
    grid.beforeDrawing();
  }

  markup(): SafeMarkup {
    const { model, menu } = this.parts;
    return html`<div class="epg epg-timeline runs-out" data-key="epg-timeline" style="--rows-fade:${ROWS_FADE}px">
      <div class="epg-tl-top" data-key="epg-tl-top">${playlistTabsMarkup(model)}${outdatedMarkup()}</div>
      <div class="epg-tl-bar" data-key="epg-tl-bar">
        ${filterBarMarkup(model, menu)}
        ${dayBarMarkup(model, 'timeline')}
      </div>
      <div class="epg-tl-detail" data-key="epg-tl-detail">${this.detailMarkup()}</div>
      ${this.grid.markup()}
    </div>`;
  }

  afterDrawing(): void {
    this.grid.rows.afterDrawing();
  }

  /**
   * Shared by the full drawing and refocusTimeline, so both give the same details for the same
   * focus.
   */
  private detailMarkup(): SafeMarkup {
    return timelineDetailMarkup(this.parts.model.station, this.grid.focusedProgramme, Date.now());
  }

  /** After a move: the focus and what it says, without drawing the rest anew. */
  private refocusTimeline(): void {
    const { container, model, actions } = this.parts;
    this.grid.markFocus();
    const detail = query('.epg-tl-detail', container);
    if (detail) morph(detail, this.detailMarkup());
    // beforeDrawing does not run on this path, and the move may have led to another station, so
    // its archive is asked for here too.
    actions.loadArchiveAvailability(model.station?.primary.channel);
  }

  /** The selected day is that of the focus; true when it has changed. */
  private followDay(): boolean {
    const { model } = this.parts;
    // The days are compared by their exact start. A focus outside the loaded days gives -1 and
    // leaves the selected day as it is.
    const day = model.days.indexOf(startOfGuideDay(this.grid.tlTime));
    if (day < 0 || day === model.selectedDay) return false;
    model.selectedDay = day;
    return true;
  }

  // The window and the focus in it

  /** Both stay within the loaded days. */
  private setWindow(start: number, time: number): void {
    // Any deliberate move cancels a wanted jump to now; otherwise the next drawing would undo the
    // move.
    this.isNowWanted = false;
    const { grid } = this;
    const { days } = this.parts.model;
    const thisStep = alignToStep(Date.now());
    // Without loaded days the window may roam one day to each side of the current half hour.
    const earliest = days[0] ?? thisStep - DAY;
    const end = days.length > 0 ? addGuideDays(days.at(-1)!, 1) : thisStep + DAY;
    // The last window ends with the last day: at midnight with 165 minutes shown, it starts at
    // 21:15 at the latest. The maximum keeps the range valid if the loaded time is shorter than a
    // window.
    const latest = Math.max(earliest, end - windowEnd(0));
    grid.tlStart = clamp(start, earliest, latest);
    // Uses the start that has just been clamped, so the order of these two lines matters. The end
    // of the window is no longer in it, hence the minute: from 20:00 the focus reaches 22:44 at
    // most.
    grid.tlTime = clamp(time, grid.tlStart, windowEnd(grid.tlStart) - MINUTE);
  }

  /** Moves the window, and draws as little as that needs. */
  private moveWindow(start: number, time: number): void {
    this.setWindow(start, time);
    // A changed day alters the day bar as well, so slide is not even tried then. It is also a full
    // drawing when slide reports that it could not do it.
    if (this.followDay() || !this.grid.slide()) this.parts.handlers.onChange();
    else this.refocusTimeline();
  }

  /**
   * Three cases in order: scroll along a programme that reaches past the edge, jump to the
   * neighbouring programme, or move by half an hour when there is none.
   */
  private moveTimelineFocus(direction: -1 | 1): void {
    const { grid } = this;
    grid.rows.focus(this.parts.model.position); // the wheel may have left it behind
    const { tlStart, tlTime, focusedProgramme: current } = grid;
    const step = direction * STEP;
    const reachesOn =
      current && (direction > 0 ? current.stop > windowEnd(tlStart) : current.start < tlStart);
    // With 20:00 to 22:45 shown and a programme from 22:00 to 24:00 in focus at 22:00, right moves
    // the window to 20:30 and the focus to 22:30. The programme is left for its neighbour only
    // once its end is in the window.
    if (reachesOn) {
      // The last minute still belongs to the programme; its stop may already be the start of the
      // next one.
      const last = current.stop - MINUTE;
      const time = clamp(tlTime, current.start, last);
      this.moveWindow(tlStart + step, clamp(time + step, tlStart + step, last));
      return;
    }
    // Looks a day beyond each edge, so a neighbour after a long gap is found as well.
    const near = current ? grid.programmesBetween(tlStart - DAY, windowEnd(tlStart) + DAY) : [];
    const from = current?.start ?? tlTime;
    // To the right the search starts from the later of the programme's start and the focus: from
    // 21:00 in a programme that began at 20:00, one that starts at 20:30 is passed over.
    const neighbour =
      direction < 0
        ? near.findLast(({ start }) => start < from)
        : near.find(({ start }) => start > Math.max(from, tlTime)); // others may lie within a long one, and be over
    if (!neighbour) {
      this.moveWindow(tlStart + step, tlTime + step);
      return;
    }
    // The window moves only if it must: from 20:00, a neighbour at 21:00 leaves it there, while
    // one at 22:20 moves it to 21:30.
    const next = windowStartFor(neighbour, tlStart);
    this.moveWindow(next, Math.max(neighbour.start, next));
  }

  /**
   * tlTime is not touched, so the new row is focused at the same moment. The clamp lets a page
   * past either end stop at the first or last station.
   */
  private moveTimelineRow(position: number): void {
    const { model } = this.parts;
    const target = clamp(position, 0, model.stations.length - 1);
    model.selectAt(target);
    this.grid.rows.focus(target);
    this.refocusTimeline();
  }

  /**
   * Today leads to now, another day to the same time of day: from 20:47 on one day to 20:47 on the
   * chosen one. A position without a day is ignored, and a tlTime of 0 counts as now.
   */
  selectDay(position: number): void {
    const { model } = this.parts;
    const day = model.days[position];
    if (day === undefined) return;
    const now = Date.now();
    const current = this.grid.tlTime || now;
    const time = day === startOfGuideDay(now) ? now : day + (current - startOfGuideDay(current));
    model.selectedDay = position;
    this.setWindow(defaultWindowStart(time), time);
  }

  // Keys

  handleAction(action: KeyAction): void {
    const { model, handlers } = this.parts;
    // Comes before the question of focus, so green leads to now from the filter and day bars too.
    if (action === 'green') {
      this.showNow();
      handlers.onChange();
    } else if (model.focusCol === 'timeline') {
      this.moveInTimeline(action);
      // The moves draw for themselves, but when up leaves the first row the focus goes to the bar
      // above, and that has not been drawn yet.
      if (!model.hasFocus('timeline')) handlers.onChange();
    } else {
      this.controls.handleAction(action);
    }
  }

  private moveInTimeline(action: KeyAction): void {
    const { model, handlers } = this.parts;
    const { position, station } = model;
    if (action === 'up' && position <= 0) model.focusDays('filters');
    else if (action === 'up') this.moveTimelineRow(position - 1);
    else if (action === 'down') this.moveTimelineRow(position + 1);
    else if (action === 'channel_up') this.moveTimelineRow(position - PAGE_ROWS);
    else if (action === 'channel_down') this.moveTimelineRow(position + PAGE_ROWS);
    else if (action === 'left') this.moveTimelineFocus(-1);
    else if (action === 'right') this.moveTimelineFocus(1);
    else if (action === 'select') {
      // Without a programme at the focused moment, OK plays the station itself.
      const { focusedProgramme: programme } = this.grid;
      if (station && programme) {
        void this.parts.actions.activateProgramme(station.primary.globalIndex, programme);
      } else {
        handlers.onPlayStation();
      }
    }
  }

  enter(): void {
    const { model } = this.parts;
    // Without a station there is nothing to focus, and the focus stays where it was.
    if (model.station) model.focusCol = 'timeline';
  }

  // The pointer

  /** The details are those of the programme under it. */
  hover(target: Element): void {
    const row = target.closest<HTMLElement>('[data-tl-pos]');
    const start = target.closest<HTMLElement>('[data-tl-start]')?.dataset.tlStart;
    if (!row || !start) return;
    const { model, handlers } = this.parts;
    // Has to be read before the next lines give the timeline the focus; afterwards it could not
    // tell whether the bars still have to be drawn without theirs.
    const hadFocus = model.hasFocus('timeline');
    model.focusCol = 'timeline';
    model.isMarked = true;
    this.grid.select(row);
    // The window stays. A programme that began at 18:00 in a window from 20:00 has its time
    // clamped to 20:00.
    this.setWindow(this.grid.tlStart, Number(start));
    if (this.followDay() || !hadFocus) handlers.onChange();
    else this.refocusTimeline();
  }

  click(target: Element): void {
    const { model, actions, handlers } = this.parts;
    const { grid } = this;
    const page = target.closest<HTMLElement>('[data-tl-page]')?.dataset.tlPage;
    if (page) {
      // PAGE_STEPS is 165 / 30 rounded down, less one, so 4: a data-tl-page of 1 moves two hours
      // on, and the last 45 minutes of the old window remain in sight.
      const way = Number(page) * PAGE_STEPS * STEP;
      this.setWindow(grid.tlStart + way, grid.tlTime + way);
    }
    const row = target.closest<HTMLElement>('[data-tl-pos]');
    if (!row) return;
    model.selectAt(Number(row.dataset.tlPos));
    model.focusCol = 'timeline';
    // Read after selectAt, so that it is the station of the clicked row and not the one selected
    // before.
    const { station } = model;
    if (target.closest('[data-tl-channel]')) {
      handlers.onPlayStation();
      return;
    }
    // Outside a programme's cell this is NaN, which equals no start, so the click ends below
    // without playing anything.
    const start = Number(target.closest<HTMLElement>('[data-tl-start]')?.dataset.tlStart);
    const { from, to } = renderRange(grid.tlStart);
    const programme = grid.programmesBetween(from, to).find((other) => other.start === start);
    if (!station || !programme) return;
    this.setWindow(grid.tlStart, start);
    void actions.activateProgramme(station.primary.globalIndex, programme);
  }

  /** A swipe to the side moves the window; true when it was one. */
  turnWheel({ deltaX, deltaY, deltaMode }: WheelTurn): boolean {
    // A mostly vertical or exactly diagonal turn is not taken, and the caller learns so from
    // false.
    if (Math.abs(deltaX) <= Math.abs(deltaY)) return false;
    // Small deltas may not yet add up to a notch. The window then stays, but the turn still counts
    // as taken.
    const step = this.wheel.step(wheelDeltaPixels(deltaX, deltaMode, 1920), performance.now()) * STEP;
    if (step !== 0) this.moveWindow(this.grid.tlStart + step, this.grid.tlTime + step);
    return true;
  }
}
