/*
 * Measures how long 100,000 channels take to become records, then an indexed store, then stations.
 * The stages are nested: filling the store makes its own records, and grouping fills its own
 * store, so a later figure includes the earlier work.
 */
import { test } from 'vitest';
import { channelNames } from '../../../tests/bench/channel-names';
import { compare } from '../../../tests/bench/compare';
import { type Channel, newChannel } from '../playlist/channel';
import { parsePlaylistText } from '../playlist/m3u-parser';
import { StationCache } from '../stations/station-cache';
import { eachInTurns, runInTurns } from '../timing/page-turns';
import { ChannelStore } from './channel-store';
import { SourceMerge } from './refresh-sources';

/**
 * Built once at load and shared, so generating names is not part of the stages.
 */
const names = channelNames(100_000);

/** New ones each time, as after a refresh: nothing is known of them yet. */
async function makeRecords(): Promise<Channel[]> {
  const channels: Channel[] = [];
  const make = (name: string, i: number) => {
    const channel = newChannel(name, `http://tv.example:8080/live/alice/secret/${i}.ts`);
    // Index 299 is still in Group 0 and 300 starts Group 1.
    channel.group = `Group ${Math.floor(i / 300)}`;
    channels.push(channel);
  };
  await runInTurns(eachInTurns(names, make));
  return channels;
}

async function fillStore(): Promise<ChannelStore> {
  const merge = new SourceMerge();
  // Parsing empty text supplies the remaining playlist fields; only the channels are replaced.
  const playlist = { ...parsePlaylistText(''), channels: await makeRecords() };
  await merge.add({ id: 'pl1', url: 'http://tv.example/list.m3u' }, playlist);
  const store = new ChannelStore();
  await store.holdChannels(merge, () => true);
  return store;
}

test('100,000 channels on their way to the screen', () =>
  compare({
    'making the records': makeRecords,
    'and merging and indexing them': fillStore,
    'and grouping them into stations': async () => {
      await new StationCache(await fillStore(), () => ({})).prepare('');
    },
  }));
