/*
 * Times the grouping of 100,000 channels by `StationCache`, at once and in slices. Each run uses
 * up a cache with channels of its own, all made before the timing starts.
 */
import { test } from 'vitest';
import { channelNames } from '../../../tests/bench/channel-names';
import { compare } from '../../../tests/bench/compare';
import { type Channel, newChannel } from '../playlist/channel';
import { StationCache } from './station-cache';

const names = channelNames(100_000);

/** New channels each time, as after a refresh: nothing is known of their names. */
function freshCache(): StationCache {
  const channels = names.map((name, i) => newChannel(name, `http://tv.example/${i}.ts`));
  // A map, because searching the array for each channel would swamp the time of the grouping.
  const positions = new Map(channels.map((channel, i) => [channel, i]));
  const indexOf = (channel: Channel) => positions.get(channel) ?? -1;
  return new StationCache({ channels, groupsRevision: 1, getByGroup: () => channels, indexOf }, () => ({}));
}

test('grouping 100,000 channels into stations', async () => {
  const rounds = 10;
  // 24 caches for 10 rounds: 12 for each of the two ways.
  const caches = Array.from({ length: 2 * (rounds + 2) }, freshCache);
  await compare(
    {
      'at once': () => caches.pop()!.get(''),
      'in slices': () => caches.pop()!.prepare(''),
    },
    { rounds },
  );
});
