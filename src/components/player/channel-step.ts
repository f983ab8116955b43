/** Channel up and down: the next station of the list or of the group it was chosen from. */

import { channelStore } from '../../services/channels/channel-store';
import { clamp } from '../../services/clamp';
import type { Channel } from '../../services/playlist/channel';
import { channelsInGroup } from '../../services/stations/category-stations';
import type { LiveScope } from '../../services/stations/channel-selection';
import { cachedChannelVersionGroups, nextDistinctStation } from '../../services/stations/station-versions';
import { StorageService } from '../../services/storage/storage-service';
import type { PlayerState } from './player-state';

/** The index to play; -1 for none. Leaves the scope when the channel is no longer in it. */
export function steppedChannel(state: PlayerState, direction: 1 | -1): number {
  const { currentScope, currentChannel } = state;
  if (currentScope && StorageService.getChannelCycleMode() === 'active') {
    const channels = channelsInGroup(currentScope.group, currentScope.playlist);
    const position = currentChannel ? channels.indexOf(currentChannel) : -1;
    if (position >= 0) return scopedChannelStep(channels, currentScope, position, direction);
    state.currentScope = null;
  }
  return globalChannelStep(state, direction);
}

function scopedChannelStep(
  channels: readonly Channel[],
  scope: LiveScope,
  position: number,
  direction: 1 | -1,
): number {
  const inScope = new Set(channels);
  return nextDistinctStation(
    cachedChannelVersionGroups(scope.playlist ?? ''),
    channels.length,
    (at) => channelStore.indexOf(channels[at]!),
    (index) => inScope.has(channelStore.getByIndex(index)!),
    position,
    direction,
  );
}

function globalChannelStep({ currentIndex, currentIndexAnchor }: PlayerState, direction: 1 | -1): number {
  const count = channelStore.channels.length;
  if (count === 0) return -1;
  if (currentIndex >= 0) {
    return nextDistinctStation(
      cachedChannelVersionGroups(''),
      count,
      (at) => at,
      (index) => index >= 0 && index < count,
      currentIndex,
      direction,
    );
  }
  // The channel left the list: what moved into its place is the next one up.
  if (currentIndexAnchor < 0) return direction > 0 ? -1 : 0;
  const target = direction > 0 ? currentIndexAnchor : currentIndexAnchor - 1;
  return clamp(target, 0, count - 1);
}
