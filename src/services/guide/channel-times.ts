/** The viewer's own correction of one channel's programme times, on top of what its guide is shifted by. */

import { channelCustomization } from '../channels/channel-customization';
import { reminderStore } from '../reminders/reminder-store';
import { StorageService } from '../storage/storage-service';

/** In minutes. */
export function channelCorrection(channelKey: string): number {
  return channelCustomization.overrideFor(channelKey)?.epgOffsetDeltaMinutes ?? 0;
}

/**
 * Reminders and how far programmes were watched are filed under the programmes' times, and move along.
 *
 * @param minutes null to follow the guide again
 */
export function correctChannel(channelKey: string, minutes: number | null): void {
  const before = channelCorrection(channelKey);
  channelCustomization.setEpgOffsetDelta(channelKey, minutes);
  const shift = channelCorrection(channelKey) - before;
  if (shift === 0) return;
  reminderStore.shiftChannel(channelKey, shift);
  StorageService.shiftCatchupProgress(channelKey, shift);
}
