/**
 * The programmes that the viewer wants to be called for. A reminder is kept until its programme has ended, and finds
 * its channel again in whatever list the sources give by then. It is filed under a channel and counts for the whole
 * station: whoever asks may name any version.
 */

import { HOUR, MINUTE } from '../../config/durations';
import { Changes } from '../changes';
import { channelStore } from '../channels/channel-store';
import { epgStore } from '../guide/epg-store';
import { createLogger } from '../log/logger';
import type { Channel } from '../playlist/channel';
import { streamKey, urlKey } from '../sources/stream-keys';
import { guideChannelOf, shownVersion, versionKeys } from '../stations/stations';
import { StorageService } from '../storage/storage-service';
import { programmeKey } from '../storage/user-data-records';
import type { ClosedAppReminders } from './closed-app-reminders';

export interface ProgrammeReminder {
  /** The channel's `streamKey` when the reminder was made; its `urlKey` in those of earlier versions. */
  channelKey: string;
  channelName: string;
  /** The sources that carried the channel. */
  playlistIds?: string[];
  /** The guide that the programme is from. */
  epgSourceUrl?: string;
  title: string;
  /** As shown, in ms, with the corrections of the guide's times. */
  startMs: number;
  stopMs: number;
  /** Never due again. */
  answered?: boolean;
}

/** What a reminder is known by. */
export function reminderKey({ channelKey, startMs }: ProgrammeReminder): string {
  return programmeKey(channelKey, startMs);
}

type Offsets = Readonly<Record<string, number>>;

const log = createLogger('Reminder');

export class ReminderStore {
  /** Set by television builds whose own local service asks the questions. */
  devMode = false;
  /** Calls while the application is closed, which only some televisions can do. */
  closedApp: Pick<ClosedAppReminders, 'reschedulePending'> | null = null;
  private readonly changes = new Changes();
  /** Other reminders are there, or at other times. */
  readonly onChange = this.changes.onChange;

  list(): ProgrammeReminder[] {
    return StorageService.getReminders();
  }

  /** Those whose programme is still to come, the next one first. */
  listManageable(now = Date.now()): ProgrammeReminder[] {
    this.prune(now);
    return this.list()
      .filter((reminder) => reminder.startMs > now && isResolved(reminder))
      .sort((a, b) => a.startMs - b.startMs);
  }

  /** Those whose programme is on now. */
  dueNow(now = Date.now()): ProgrammeReminder[] {
    return this.list().filter(
      (reminder) =>
        !reminder.answered && reminder.startMs <= now && now < reminder.stopMs && isResolved(reminder),
    );
  }

  /** Quick enough to be asked for every programme of a guide while it is drawn. */
  has(channelKey: string, startMs: number): boolean {
    return StorageService.getRemindersAt(startMs).some((reminder) => isOf(reminder, channelKey));
  }

  add(reminder: ProgrammeReminder): void {
    const { channelKey, startMs } = reminder;
    if (this.has(channelKey, startMs)) return;
    this.store([...this.list(), reminder]);
    log.info('Reminder added', 'event=reminder.added', `start=${new Date(startMs).toISOString()}`);
    if (!this.closedApp) log.debug('No scheduler for a closed app — reminder is in-app only');
  }

  remove(channelKey: string, startMs: number): void {
    const reminders = this.list();
    const kept = reminders.filter((reminder) => reminder.startMs !== startMs || !isOf(reminder, channelKey));
    const count = reminders.length - kept.length;
    if (count === 0) return;
    this.store(kept);
    log.info('Reminder removed', 'event=reminder.removed', `count=${count}`);
  }

  clearAll(): void {
    const count = this.list().length;
    if (count === 0) return;
    this.store([]);
    log.info('Reminders cleared', 'event=reminder.cleared', `count=${count}`);
  }

  /** The reminder stays, but never calls again. */
  markAnswered(channelKey: string, startMs: number): void {
    const reminders = this.list();
    const answered = reminders.find(
      (reminder) => reminder.channelKey === channelKey && reminder.startMs === startMs,
    );
    if (!answered) return;
    answered.answered = true;
    this.store(reminders);
  }

  /** Forgets what has ended, and what no source has a channel for any more. */
  prune(now = Date.now()): void {
    const reminders = this.list();
    const kept = withChannels(reminders.filter(({ stopMs }) => stopMs > now));
    if (kept.length < reminders.length) this.store(kept);
  }

  /** What is still to come and can be watched. */
  pending(now = Date.now()): ProgrammeReminder[] {
    return this.list().filter(
      (reminder) => !reminder.answered && reminder.startMs > now && isResolved(reminder),
    );
  }

  /** After the channels, the texts or the sources have changed. */
  reschedulePending(): void {
    this.closedApp?.reschedulePending();
  }

  /** To be called before the sources change: afterwards nobody knows where a channel came from. */
  backfillSourceIds(): void {
    const reminders = this.list();
    let hasChanged = false;
    for (const reminder of reminders) {
      if (reminder.playlistIds?.length) continue;
      const { playlistIds = [] } = channelStore.getByIndex(indexOf(reminder)) ?? {};
      if (playlistIds.length === 0) continue;
      reminder.playlistIds = [...playlistIds];
      hasChanged = true;
    }
    if (hasChanged) this.store(reminders);
  }

  /** A renewed guide may have moved programmes. What begins an hour away is taken for their next edition. */
  followGuide(): void {
    this.move(({ channelKey, channelName, title, startMs }) => {
      const id = guideChannelOf(this.resolveChannelIndex(channelKey, channelName));
      if (!id) return 0;
      const around = epgStore.getProgrammesStartingInRange(id, startMs - HOUR + 1, startMs + HOUR);
      const shifts = around
        .filter((programme) => programme.title === title)
        .map(({ start }) => start - startMs);
      return shifts.sort((a, b) => Math.abs(a) - Math.abs(b))[0] ?? 0;
    });
  }

  /** The viewer shifted guides: reminders of their programmes move along. Offsets in minutes by guide address. */
  migrateEpgOffsets(before: Offsets, now: Offsets, guideUrlByChannelKey: ReadonlyMap<string, string>): void {
    this.move((reminder) => {
      const url = reminder.epgSourceUrl || guideUrlByChannelKey.get(reminder.channelKey);
      if (!url) return 0;
      const minutes = (now[url] ?? 0) - (before[url] ?? 0);
      if (minutes) reminder.epgSourceUrl = url;
      return minutes * MINUTE;
    });
  }

  /** The viewer shifted the programmes of one channel. They are its station's when it stands for that. */
  shiftChannel(channelKey: string, minutes: number): void {
    this.move((reminder) => {
      const shown = channelStore.getByIndex(shownVersion(indexOf(reminder)));
      const key = shown ? streamKey(shown) : reminder.channelKey;
      return key === channelKey ? minutes * MINUTE : 0;
    });
  }

  /** The channel that a reminder has started the application for; -1 when it was started otherwise. */
  resolveLaunchChannel(params: unknown): number {
    const { reminderChannelKey: key } = launchFields(params);
    return typeof key === 'string' && key ? this.resolveChannelIndex(key) : -1;
  }

  /** @param channelName tells channels apart that share a key of earlier versions */
  resolveChannelIndex(channelKey: string, channelName?: string): number {
    return channelStore.resolveChannelKey(channelKey, channelName)?.index ?? -1;
  }

  /** Moves reminders. Of those that come to stand for the same programme one stays. */
  private move(shiftOf: (reminder: ProgrammeReminder) => number): void {
    const moved = new Map<string, ProgrammeReminder>();
    let hasMoved = false;
    for (const reminder of this.list()) {
      const shift = shiftOf(reminder);
      hasMoved ||= shift !== 0;
      reminder.startMs += shift;
      reminder.stopMs += shift;
      const key = reminderKey(reminder);
      const first = moved.get(key);
      if (!first || (first.answered && !reminder.answered)) moved.set(key, reminder);
    }
    if (hasMoved) this.store([...moved.values()]);
  }

  private store(reminders: readonly ProgrammeReminder[]): void {
    StorageService.setReminders(reminders);
    this.changes.tell();
  }
}

export const reminderStore = new ReminderStore();

function indexOf({ channelKey, channelName }: ProgrammeReminder): number {
  return reminderStore.resolveChannelIndex(channelKey, channelName);
}

/** A channel that is hidden, locked or not loaded can't be watched, so nobody is called for it. */
function isResolved(reminder: ProgrammeReminder): boolean {
  return indexOf(reminder) >= 0;
}

/** The channel is a version of the reminder's station. */
function isOf(reminder: ProgrammeReminder, channelKey: string): boolean {
  return reminder.channelKey === channelKey || versionKeys(indexOf(reminder)).includes(channelKey);
}

/**
 * Without those whose channel is gone for good: it isn't even among the hidden ones, and each source that had it has
 * either given its channels or been removed. One that is switched off or doesn't answer may bring it back.
 */
function withChannels(reminders: readonly ProgrammeReminder[]): readonly ProgrammeReminder[] {
  const unresolved = reminders.filter((reminder) => !isResolved(reminder));
  if (unresolved.length === 0 || channelStore.isChanging) return reminders;
  // Of countries that aren't chosen nobody knows what the sources have.
  if (StorageService.getLiveCountries()) return reminders;
  const { missing, sources } = lookFor(unresolved.map(({ channelKey }) => channelKey));
  const stored = new Set(StorageService.getPlaylists().map(({ id }) => id));
  const isGone = ({ channelKey, playlistIds = [] }: ProgrammeReminder) =>
    missing.has(channelKey) &&
    (playlistIds.length > 0
      ? playlistIds.every((id) => sources.has(id) || !stored.has(id))
      : channelStore.allChannels.length > 0);
  return reminders.filter((reminder) => !isGone(reminder));
}

interface ChannelSearch {
  readonly keys: string;
  /** Those of the keys that no channel has, hidden ones included. */
  readonly missing: ReadonlySet<string>;
  /** The sources that gave any channels. */
  readonly sources: ReadonlySet<string>;
}

/** The last search in a channel list. The same is asked every half minute, and 100,000 channels take their time. */
const searches = new WeakMap<readonly Channel[], ChannelSearch>();

function lookFor(channelKeys: readonly string[]): ChannelSearch {
  const { allChannels } = channelStore;
  const keys = channelKeys.join();
  const last = searches.get(allChannels);
  if (last?.keys === keys) return last;
  const missing = new Set(channelKeys);
  const sources = new Set<string>();
  for (const channel of allChannels) {
    missing.delete(streamKey(channel));
    missing.delete(urlKey(channel));
    for (const id of channel.playlistIds) sources.add(id);
  }
  const search = { keys, missing, sources };
  searches.set(allChannels, search);
  return search;
}

/** Some hosts hand over an object, others its JSON text. */
function launchFields(params: unknown): { reminderChannelKey?: unknown } {
  try {
    return (typeof params === 'string' ? JSON.parse(params) : params) ?? {};
  } catch {
    return {};
  }
}
