import { test } from 'vitest';
import { channelNames } from '../../../tests/bench/channel-names';
import { compare } from '../../../tests/bench/compare';
import { type Channel, newChannel } from '../playlist/channel';
import { packRows, unpackRows } from './packed-rows';

const channels: Channel[] = channelNames(100_000).map((name, i) => ({
  ...newChannel(name, `http://tv.example:8080/live/alice/secret/${i}.ts`),
  id: `channel${i}.example`,
  logo: `http://pictures.example/logos/${i % 9000}.png`,
  group: `Group ${i % 300}`,
  playlistIds: ['pl1'],
}));

test('packing and reading back 100,000 channels', () =>
  compare(
    {
      'as JSON text': () => JSON.parse(JSON.stringify(channels)),
      packed: () => unpackRows(packRows(channels)),
    },
    { atMost: { packed: 1 } },
  ));
