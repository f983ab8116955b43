/*
 * Opens the version picker on three versions of one station and drives it with remote control
 * actions, without a player or a list around it. The first test follows keys through to the label
 * handed to `onPick`; the second reads the text of the rows.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { channelHealth } from '../../services/health/channel-health';
import type { ChannelVersion } from '../../services/stations/station-grouper';
import { StorageService } from '../../services/storage/storage-service';
import { saveLiveResolution } from '../../services/streams/stream-resolutions';
import type { KeyAction } from '../toolkit/key-action';
import { ChannelVersionPicker } from './channel-version-picker';

/**
 * Given as HD, 4K, SD but listed as 4K, HD, SD, so a mix-up of place and `globalIndex` shows.
 */
const versions = ['HD', '4K', 'SD'].map((label, globalIndex) => {
  const source = label === 'SD' ? 'cabin' : 'home';
  const channel = { id: label, name: 'News', url: `http://host/${label}`, playlistIds: [source] };
  return { channel, globalIndex, label, groupName: 'UK' } as ChannelVersion;
});

afterEach(() => vi.restoreAllMocks());

function open(): { picker: ChannelVersionPicker; answers: string[] } {
  const picker = new ChannelVersionPicker();
  const answers: string[] = [];
  picker.show('News', versions, 0, { onPick: ({ label }) => answers.push(label) });
  return { picker, answers };
}

// The rows wrap: from HD, two downs pass SD and reach cancel, and one up returns to SD. Red and
// left change nothing there.
test.each<[KeyAction[], string?]>([
  [['select'], 'HD'], // the version that plays
  [['up', 'select'], '4K'], // listed first
  [['down', 'down', 'select']], // the cancel row stands on top
  [['down', 'down', 'up', 'red', 'left', 'select'], 'SD'],
  [['back']],
])('%j gives %s', (actions, answer) => {
  const { picker, answers } = open();
  // An open picker takes even the keys it has no use for.
  for (const action of actions) expect(picker.handleAction(action)).toBe(true);
  expect(answers).toEqual(answer ? [answer] : []);
  // Any answer, cancel and back included, has closed it, so keys pass through again.
  expect(picker.handleAction('up')).toBe(false);
});

test('shows what is known about a version', () => {
  const health = { status: 'unavailable', consecutiveFailures: 2, lastCheckedAt: 1 } as const;
  vi.spyOn(channelHealth, 'getRecord').mockImplementation(({ id }) => (id === 'SD' ? health : null));
  saveLiveResolution(versions[2]!.channel, 1024, 576);
  vi.spyOn(StorageService, 'getPlaylists').mockReturnValue([
    { id: 'home', name: 'Home', url: 'http://home' },
    { id: 'cabin', name: 'Cabin', url: 'http://cabin' },
  ]);
  const { picker } = open();
  // The search covers the whole document, so only the last three matches count.
  const rows = [...document.querySelectorAll('[data-version-idx]')].slice(-3);
  expect(rows.map((row) => row.textContent?.replace(/\s+/g, ' ').trim())).toEqual([
    '4K UK · Home',
    'HD UK · Home',
    "SD Didn't play last time UK · Cabin SD",
  ]);
  picker.hide();
});
