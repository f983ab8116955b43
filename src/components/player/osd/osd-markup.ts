/** Draws the on-screen display from a snapshot of the player. */

import { colon } from '../../../i18n/punctuation';
import { translate, translatePlural } from '../../../i18n/translate';
import {
  formatClock,
  formatDuration,
  formatPlaybackTime,
  formatRemaining,
  programmeProgress,
} from '../../../services/guide/guide-clock';
import type { CatchupInfo, Programme } from '../../../services/guide/guide-types';
import { PAUSE_ICON, PLAY_ICON, SYNC_ICON } from '../../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../../toolkit/html';
import { type ButtonRowState, buttonRowMarkup } from './osd-buttons';
import { behindLiveLabel, levelBar, playheadOf } from './osd-progress';
import type { OsdSnapshot, StreamInfo } from './osd-snapshot';

/**
 * Draws the whole display card as markup from a player snapshot and a small view state. One entry
 * function picks between nothing, the countdown to the next film, a channel card and a film card.
 * Channel cards first reduce live or catch-up data to a common block, so that one layout serves
 * both. The data attributes written here are the hooks by which osd-progress moves times and bars
 * without a new drawing and OsdPointer finds the seek bar, so they must be renamed together.
 */
export type NextChoice = 'play' | 'cancel';

export interface OsdViewState extends ButtonRowState {
  /** Pictures that could not be loaded. */
  failedIcons: ReadonlySet<string>;
  /** The choice with the focus while the next film counts down. */
  nextChoice: NextChoice;
}

export function osdMarkup(snapshot: OsdSnapshot, view: OsdViewState): SafeMarkup {
  // Tests for null, not for an empty string: a film with an empty title still gets its card.
  if (snapshot.vodTitle === null && !snapshot.channel) return html``;
  // The countdown replaces the entire card, button row included.
  if (snapshot.upNextSeconds > 0) return upNextMarkup(snapshot, view.nextChoice);
  return html`<div class="osd-card">
    ${snapshot.vodTitle === null ? channelMarkup(snapshot, view) : titleMarkup(snapshot)}
    ${buttonRowMarkup(snapshot.buttons, view)}
  </div>`;
}

export function messageMarkup(text: string): SafeMarkup {
  return html`<p class="osd-card osd-message" role="status">${text}</p>`;
}

// Live and catch-up

/** What is on, or what of the past is shown. */
interface ProgrammeBlock {
  /** "NOW", "PAUSE", "TIMESHIFT" or "CATCH-UP". */
  label: string;
  /** The picture isn't what is on the air. */
  isRecorded: boolean;
  /**
   * Empty when no programme is known; the label then moves up into the channel row.
   */
  title: string;
  times: readonly string[];
  progress: SafeMarkup;
}

/**
 * A message takes the place of the progress row, so there is no seek bar to find while it shows.
 */
function channelMarkup(snapshot: OsdSnapshot, { failedIcons }: OsdViewState): SafeMarkup {
  const { channel, channelName, channelNumber, streamInfo, catchup, nowPlaying } = snapshot;
  const block = catchup ? catchupBlock(snapshot, catchup) : liveBlock(snapshot);
  // Picture and description come from one source: during catch-up, a missing icon isn't filled in
  // from the programme now on the air.
  const { icon, description } = catchup ?? nowPlaying ?? {};
  const label = html`<span class="osd-label ${block.isRecorded ? 'is-recorded' : ''}">${block.label}</span>`;
  return html`<div class="osd-head ${block.title ? '' : 'is-plain'}">
      ${
        icon && !failedIcons.has(icon)
          ? html`<img class="osd-picture" data-key="prog-icon:${icon}" data-programme-icon src="${icon}" alt="">`
          : null
      }
      <div class="osd-heading">
        <div class="osd-channel-row">
          <span class="osd-number">${channelNumber}</span>
          ${channel?.logo ? html`<img class="osd-logo" data-key="logo:${channel.logo}" src="${channel.logo}" alt="">` : null}
          <span class="osd-channel" dir="auto">${channelName || channel?.name}</span>
          ${block.title ? null : label}
          ${factsMarkup(streamInfo)}
        </div>
        ${
          block.title
            ? html`<div class="osd-programme">${label}<span class="osd-title" dir="auto">${block.title}</span>${block.times.map(
                (text) => html`<span class="osd-time">${text}</span>`,
              )}</div>`
            : null
        }
      </div>
    </div>
    ${snapshot.message ? html`<p class="osd-failure" role="status">${snapshot.message}</p>` : block.progress}
    ${aboutMarkup(description, catchup ? null : snapshot.upcoming)}`;
}

function catchupBlock(snapshot: OsdSnapshot, { start, end, title }: CatchupInfo): ProgrammeBlock {
  // The defaults cover a null playhead, so the row starts from zero.
  const { position = 0, duration = 0, fraction = 0 } = playheadOf(snapshot) ?? {};
  // Catch-up bounds are in seconds and the clock functions take milliseconds. A programme from
  // 3600 to 9000 lasts 5400 seconds and is passed on as 5400000.
  return {
    label: translate('common.catchup'),
    isRecorded: true,
    title,
    times: [clockSpan(start * 1000, end * 1000), formatDuration((end - start) * 1000)],
    progress: html`<div class="osd-progress">
      ${playControl(snapshot)}
      ${movingTime('data-position', formatPlaybackTime(position), formatPlaybackTime(duration))}
      ${seekBar(fraction)}
      <span class="osd-time">${formatPlaybackTime(duration)}</span>
      ${resyncControl()}
    </div>`,
  };
}

function liveBlock(snapshot: OsdSnapshot): ProgrammeBlock {
  const { nowPlaying, dvr } = snapshot;
  // Late means that a window exists and the playhead is off its live edge. Being late wins over
  // being paused in the label, though either marks the picture as recorded.
  const isLate = dvr !== null && !dvr.atLiveEdge;
  const isStanding = isPaused(snapshot);
  const block = {
    label: translate(isLate ? 'player.timeshift' : isStanding ? 'player.pause' : 'player.now'),
    isRecorded: isLate || isStanding,
    progress: liveRow(snapshot),
  };
  // The progress row is kept even without a programme; only title and times stay empty.
  if (!nowPlaying) return { ...block, title: '', times: [] };
  const { start, stop, title } = nowPlaying;
  // These bounds are in milliseconds already, so they go in without the factor used for catch-up.
  return {
    ...block,
    title,
    times: [clockSpan(start, stop), formatRemaining(stop)],
  };
}

function aboutMarkup(description: string | undefined, next: Programme | null): SafeMarkup | null {
  // With only a next programme, the description paragraph is still drawn, but empty.
  if (!description && !next) return null;
  return html`<div class="osd-about">
    <p class="osd-description" dir="auto">${description}</p>
    ${
      next
        ? html`<p class="osd-next"><span class="osd-label">${translate('player.next')}</span><span
            class="osd-next-title" dir="auto">${next.title}</span><span class="osd-time">${formatClock(next.start)}</span></p>`
        : null
    }
  </div>`;
}

/** One height, whatever is known of the stream: the card stands still while a channel starts. */
function liveRow(snapshot: OsdSnapshot): SafeMarkup {
  const { dvr, nowPlaying } = snapshot;
  const live = translate('common.live');
  // First choice, since a window is what can be sought in. The class on the live button is also
  // state: moveParts compares it with atLiveEdge and asks for a new drawing when they differ.
  if (dvr) {
    return html`<div class="osd-progress">
      ${playControl(snapshot)}
      ${movingTime('data-behind-live', behindLiveLabel(dvr), `-${formatPlaybackTime(dvr.length)}`)}
      ${seekBar(dvr.fraction)}
      <button type="button" tabindex="-1" class="osd-live ${dvr.atLiveEdge ? 'is-live' : ''}" data-golive
        aria-label="${translate('player.goLive')}">${live}</button>
    </div>`;
  }
  if (nowPlaying) {
    // Taken once, so that the clock shown and the bar agree.
    const now = Date.now();
    return html`<div class="osd-progress">
      ${playControl(snapshot)}
      <span class="osd-time">${formatClock(now)}</span>
      ${levelBar(programmeProgress(nowPlaying.start, nowPlaying.stop, now))}
      <span class="osd-time">${formatClock(nowPlaying.stop)}</span>
    </div>`;
  }
  // Neither window nor programme: the bar is just full while playing and empty while paused, and
  // the reserved width of "-0:00" is 5ch. The live mark is a plain span without the go-live hook.
  const isStanding = isPaused(snapshot);
  return html`<div class="osd-progress">
    ${playControl(snapshot)}
    ${movingTime('', isStanding ? '' : live, '-0:00')}
    ${levelBar(isStanding ? 0 : 1)}
    <span class="osd-live ${isStanding ? '' : 'is-live'}">${live}</span>
  </div>`;
}

function clockSpan(start: number, end: number): string {
  return `${formatClock(start)} - ${formatClock(end)}`;
}

// Films and episodes

function titleMarkup(snapshot: OsdSnapshot): SafeMarkup {
  const { vodTitle, vodVersion, streamInfo, scrubPreview } = snapshot;
  // A film has no fallback length, so the duration stays 0 until the media element knows it, and
  // the end time below is left blank.
  const { position = 0, duration = 0, fraction = 0 } = playheadOf(snapshot) ?? {};
  return html`<div class="osd-head is-plain">
      <div class="osd-heading">
        <div class="osd-channel-row">
          <span class="osd-channel" dir="auto">${vodTitle}</span>
          ${vodVersion ? html`<span class="osd-badge" dir="auto">${vodVersion}</span>` : null}
          ${factsMarkup(streamInfo)}
        </div>
      </div>
    </div>
    <div class="osd-progress">
      ${playControl(snapshot)}
      ${movingTime('data-position', formatPlaybackTime(position), formatPlaybackTime(duration))}
      ${seekBar(
        fraction,
        scrubPreview &&
          html`<div class="osd-scrub" data-key="scrub:${scrubPreview.url}" data-scrub="${scrubPreview.url}"><img
            src="${scrubPreview.url}" alt=""><span class="osd-scrub-time" data-position>${formatPlaybackTime(position)}</span></div>`,
      )}
      <span class="osd-time">${duration > 0 ? formatPlaybackTime(duration) : ''}</span>
      ${resyncControl()}
    </div>`;
}

/**
 * Focus is a class chosen by comparison, so exactly one of the two choices is drawn as focused.
 */
function upNextMarkup({ vodTitle, upNextSeconds }: OsdSnapshot, choice: NextChoice): SafeMarkup {
  const marks = (of: NextChoice) => `osd-choice ${of === choice ? 'focused' : ''}`;
  return html`<div class="osd-card osd-up-next">
    <span class="osd-label">${translate('player.upNext')}</span>
    <span class="osd-channel" dir="auto">${vodTitle}</span>
    <span class="osd-countdown">${translatePlural('player.playingIn', upNextSeconds)}</span>
    <div class="osd-choices">
      <button type="button" tabindex="-1" class="${marks('play')}" data-next-play>${translate('player.playNow')}</button>
      <button type="button" tabindex="-1" class="${marks('cancel')}" data-next-cancel>${translate('common.cancel')}</button>
    </div>
  </div>`;
}

// Shared parts

function factsMarkup(info: StreamInfo | null): SafeMarkup | null {
  if (!info) return null;
  const { resolution, hdr, drm, fps, videoCodec, audioCodec, audio, subtitle, dimensions } = info;
  // Missing facts leave null, an empty string or 0 here and are dropped before drawing, so the
  // order of this list is the order on screen.
  const texts = [
    drm,
    fps && `${fps}fps`,
    videoCodec,
    audioCodec,
    audio && audioFact(audio),
    subtitle && translate('player.subtitlesTrack', { name: subtitle }),
    dimensions,
  ];
  return html`<span class="osd-facts">
    ${resolution ? html`<span class="osd-badge is-${resolution.tier}">${resolution.label}</span>` : null}
    ${hdr ? html`<span class="osd-badge">${hdr}</span>` : null}
    ${texts.filter(Boolean).map((text) => html`<span class="osd-fact" dir="auto">${text}</span>`)}
  </span>`;
}

/** "Audio Track: English"; an unnamed track already is "Audio Track". */
function audioFact(audio: string): string {
  const prefix = translate('player.audioTrack');
  // The space after the prefix matters: "Audio Track 2" is kept, while "Audio Tracks" would not
  // count as prefixed and gets the prefix in front.
  return audio === prefix || audio.startsWith(`${prefix} `) ? audio : prefix + colon() + audio;
}

/**
 * The button names what a press will do, so a paused picture shows the play icon.
 */
function playControl(snapshot: OsdSnapshot): SafeMarkup {
  return isPaused(snapshot)
    ? control('data-play-pause', translate('player.play'), PLAY_ICON)
    : control('data-play-pause', translate('player.pause'), PAUSE_ICON);
}

function isPaused({ playback, starting }: OsdSnapshot): boolean {
  // No playback data counts as paused, unless the player is starting; then the display already
  // looks as if it were playing.
  return !starting && (playback?.paused ?? true);
}

function resyncControl(): SafeMarkup {
  return control('data-resync', translate('player.resync'), SYNC_ICON);
}

/**
 * Mark and glyph are inserted as raw markup, so callers pass fixed attribute names and icons,
 * never text from a stream or guide.
 */
function control(mark: string, label: string, glyph: string): SafeMarkup {
  return html`<button type="button" tabindex="-1" class="osd-control" ${raw(mark)} aria-label="${label}">${raw(glyph)}</button>`;
}

/** Has room for the longest time it will show, so that the bar beside it stands still. */
function movingTime(mark: string, text: string, longest: string): SafeMarkup {
  // One ch per character of the longest text: "-0:00" reserves 5ch. A longer text still widens the
  // element, as this is a minimum.
  return html`<span class="osd-time" ${raw(mark)} style="min-width: ${longest.length}ch">${text}</span>`;
}

/**
 * The scrub picture must stay a direct child of the track, because placeScrubPicture measures the
 * picture's parent to keep it inside.
 */
function seekBar(fraction: number, scrub: SafeMarkup | null = null): SafeMarkup {
  return html`<div class="osd-track">${scrub}${levelBar(fraction, html`data-seekbar`)}</div>`;
}
