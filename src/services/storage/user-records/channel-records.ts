/** Reminders, and the viewer's edits of the channel list. */

import { CONFIG } from '../../../config/config';
import type { ChannelCustomizationRecord } from '../../channels/customization-record';
import type { ProgrammeReminder } from '../../reminders/reminder-store';
import { copyValue } from '../copy-value';
import { joinCustomization, splitCustomization } from '../customization-parts';
import type { UserData } from '../user-data';
import { programmeKey } from '../user-data-records';

export function channelRecords(data: UserData) {
  return {
    getReminders: (): ProgrammeReminder[] => copyValue([...data.entries('reminders').values()]),
    setReminders(reminders: readonly ProgrammeReminder[]): void {
      data.replace(
        'reminders',
        reminders.map((reminder) => [programmeKey(reminder.channelKey, reminder.startMs), reminder]),
      );
    },

    /** Null when there are no edits, or only those of another version. */
    getChannelCustomization(): ChannelCustomizationRecord | null {
      const parts = Array.from(
        data.entries('channelCustomization'),
        ([key, part]) => [key, copyValue(part)] as const,
      );
      const record = joinCustomization(new Map(parts));
      return record?.version === CONFIG.CHANNEL_CUSTOMIZATION_VERSION ? record : null;
    },
    setChannelCustomization(record: ChannelCustomizationRecord): void {
      data.replace('channelCustomization', splitCustomization(record));
    },
    clearChannelCustomization(): void {
      data.replace('channelCustomization', []);
    },
  };
}
