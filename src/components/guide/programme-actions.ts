/** What OK does with a programme: a later one gets a reminder, one that is on plays live, an earlier one from the archive. */

import { translate } from '../../i18n/translate';
import { catchupAvailability } from '../../services/channels/catchup-availability';
import { channelStore } from '../../services/channels/channel-store';
import { splitGuideChannelId } from '../../services/guide/guide-channel-id';
import type { CatchupInfo, Programme } from '../../services/guide/guide-types';
import { createLogger } from '../../services/log/logger';
import type { Channel } from '../../services/playlist/channel';
import { reminderStore } from '../../services/reminders/reminder-store';
import { streamKey, urlKey } from '../../services/sources/stream-keys';
import { channelVersionGroups } from '../../services/stations/station-versions';
import { guideChannelOf } from '../../services/stations/stations';
import { StorageService } from '../../services/storage/storage-service';
import type { CatchupProgress } from '../../services/storage/user-data-records';
import { hideToast, showToast } from '../toolkit/toast';
import { CatchupResumePrompt } from './catchup-resume-prompt';

export interface ProgrammeActionsHandlers {
  /** Without a catch-up the channel plays live. */
  onPlay(index: number, catchup?: CatchupInfo): void;
  /** The marks of programmes may be others now. */
  onChange(): void;
}

/** A channel is asked about once the focus rests on it, not while a held key runs over it. */
const REST_MS = 250;
/** A quick archive answers before a sign would be worth reading. */
const SIGN_AFTER_MS = 300;
/** Longer than a provider can take to answer. */
const SIGN_LONGEST_MS = 120_000;

const log = createLogger('EpgGrid');

export class ProgrammeActions {
  readonly resumePrompt = new CatchupResumePrompt();
  /** The archive that is being looked up, or that couldn't be; it isn't asked for again meanwhile. */
  private archiveLoadingKey = '';
  private resting: ReturnType<typeof setTimeout> | undefined;
  /** Ends when the viewer chooses something else. */
  private choice = new AbortController();

  constructor(private readonly handlers: ProgrammeActionsHandlers) {}

  async activateProgramme(index: number, programme: Programme): Promise<void> {
    this.forgetChoice();
    const { signal } = this.choice;
    const channel = channelStore.getByIndex(index);
    const now = Date.now();
    if (programme.start > now) {
      this.toggleReminderFor(index, programme);
      return;
    }
    if (programme.stop > now || !channel) {
      this.playProgramme(index, programme);
      return;
    }
    if (hasArchiveListing(channel)) {
      await lookUpWithSign(channel, signal);
      if (signal.aborted || channelStore.placeOf(channel) < 0) return;
      this.handlers.onChange();
    }
    if (!channel.catchupSource) {
      this.playProgramme(channelStore.placeOf(channel), programme);
    } else if (!catchupAvailability.isAvailable(channel, programme.start)) {
      showToast(translate('epg.catchupUnavailable'));
    } else {
      this.playFromArchive(channel, programme);
    }
  }

  /** @param resumeSecs where to begin; absent for the programme's start */
  playProgramme(index: number, programme: Programme, resumeSecs?: number): void {
    const channel = channelStore.getByIndex(index);
    const isPast = programme.stop <= Date.now();
    const isThere = isPast && channel && catchupAvailability.isAvailable(channel, programme.start);
    this.handlers.onPlay(index, isThere ? catchupOf(index, programme, resumeSecs) : undefined);
  }

  toggleReminderFor(index: number, { title, start: startMs, stop: stopMs }: Programme): void {
    const channel = channelStore.getByIndex(index);
    if (!channel) return;
    channelVersionGroups(); // while they are being built, a reminder of another version wouldn't be found
    const channelKey = streamKey(channel);
    if (reminderStore.has(channelKey, startMs)) {
      reminderStore.remove(channelKey, startMs);
      showToast(translate('epg.reminderRemoved'));
    } else {
      const epgSourceUrl = guideUrlOf(index);
      const playlistIds = [...channel.playlistIds];
      const { name: channelName } = channel;
      reminderStore.add({ channelKey, channelName, playlistIds, epgSourceUrl, title, startMs, stopMs });
      showToast(translate('epg.reminderSet'));
    }
  }

  /** Asks what the archive of the selected channel holds, when that isn't known. */
  loadArchiveAvailability(channel: Channel | undefined): void {
    clearTimeout(this.resting);
    if (!channel || !hasArchiveListing(channel)) return;
    const key = `${channel.catchupAccountId}:${channel.catchupStreamId}`;
    if (key === this.archiveLoadingKey || catchupAvailability.getCached(channel) !== undefined) return;
    this.resting = setTimeout(() => void this.lookUp(channel, key), REST_MS);
  }

  /** Another view comes: what was chosen here isn't wanted any more. */
  dismiss(): void {
    clearTimeout(this.resting);
    this.forgetChoice();
    if (this.resumePrompt.visible) this.resumePrompt.hide();
  }

  private async lookUp(channel: Channel, key: string): Promise<void> {
    this.archiveLoadingKey = key;
    try {
      await catchupAvailability.load(channel);
    } catch {
      return; // drawing again would only ask again
    }
    if (this.archiveLoadingKey !== key) return;
    this.archiveLoadingKey = '';
    this.handlers.onChange();
  }

  private playFromArchive(channel: Channel, programme: Programme): void {
    const progress = catchupProgressOf(channel).get(programme.start);
    const play = (resumeSecs?: number) => {
      const index = channelStore.placeOf(channel);
      if (index >= 0) this.playProgramme(index, programme, resumeSecs);
    };
    if (!progress || progress.completed) {
      play();
      return;
    }
    this.resumePrompt.show(programme.title, progress.position, {
      onResume: () => play(progress.position),
      onStartOver: () => {
        StorageService.clearCatchupProgress(progress.channelKey, progress.progStart);
        play();
      },
      onCancel: () => {},
    });
  }

  private forgetChoice(): void {
    this.choice.abort();
    this.choice = new AbortController();
  }
}

/** How far the viewer has seen programmes of a channel's archive, by their start. */
export function catchupProgressOf(channel: Channel): ReadonlyMap<number, CatchupProgress> {
  if (!channel.catchupSource) return new Map();
  const records = StorageService.getCatchupProgressList(streamKey(channel), Date.now(), urlKey(channel));
  return new Map(records.map((record) => [record.progStart, record]));
}

/** Says that the programme is being looked for, until the archive has answered or the viewer chooses something else. */
async function lookUpWithSign(channel: Channel, signal: AbortSignal): Promise<void> {
  const text = translate('search.loading');
  const sign = setTimeout(() => showToast(text, SIGN_LONGEST_MS), SIGN_AFTER_MS);
  const takeAway = () => {
    clearTimeout(sign);
    hideToast(text);
  };
  signal.addEventListener('abort', takeAway, { once: true });
  await catchupAvailability
    .load(channel)
    .catch((error: unknown) => log.warn('Archive lookup failed:', error));
  if (!signal.aborted) takeAway(); // else the sign may be that of the next choice
}

function hasArchiveListing({ catchupAccountId, catchupStreamId }: Channel): boolean {
  return Boolean(catchupAccountId && catchupStreamId);
}

/** The address of the guide that the programmes are from: when the viewer shifts its times, what is stored moves along. */
function guideUrlOf(index: number): string | undefined {
  return splitGuideChannelId(guideChannelOf(index) ?? '')?.url;
}

function catchupOf(index: number, programme: Programme, resumeSecs?: number): CatchupInfo {
  const { start, stop, title, description, icon } = programme;
  const epgSourceUrl = guideUrlOf(index);
  return {
    start: Math.floor(start / 1000),
    end: Math.floor(stop / 1000),
    title,
    description,
    icon,
    ...(epgSourceUrl === undefined ? {} : { epgSourceUrl }),
    ...(resumeSecs === undefined ? {} : { resumeSecs }),
  };
}
