import '../../../../css/tokens.css';
import '../../../../css/main.css';
import '../../../../css/player-panels.css';
import { beforeEach, expect, test, vi } from 'vitest';
import { Changes } from '../../../services/changes';
import type { TrackMenuEntry } from '../../../services/subtitles/track-controller';
import type { KeyAction } from '../../toolkit/key-action';
import { channel, standInPlayer } from '../player.fixture';
import type { PlayerController } from '../player-controller';
import { PlayerMenu } from './player-menu';

const track = (index: number, label: string, more: Partial<TrackMenuEntry> = {}): TrackMenuEntry => ({
  index,
  label,
  lang: 'en',
  active: false,
  available: true,
  ...more,
});

const playingChanges = new Changes();
let heard: string[];
let menu: PlayerMenu;
let playing: ReturnType<typeof channel> | null;
let audio: TrackMenuEntry[];
let subtitles: TrackMenuEntry[];
let findOnline: (found: boolean) => void;
let player: PlayerController;

beforeEach(() => {
  document.body.innerHTML = '<div id="view-player"><div id="player-menu" class="hidden"></div></div>';
  heard = [];
  playing = channel('News');
  audio = [track(0, 'English'), track(1, 'German', { active: true })];
  subtitles = [track(0, 'English'), track(-100, 'More English', { more: true })];
  let level = 0.5;
  player = standInPlayer({
    getCurrentChannel: () => playing,
    onChange: playingChanges.onChange,
    tracks: {
      getAudioTracks: () => audio,
      selectAudioTrack: (index: number) => heard.push(`audio ${index}`),
      getSubtitleTracks: () => subtitles,
      // True keeps the menu open with a new list, false lets it leave the picker. Here -100 and
      // below give true, as the entry that offers more subtitles does.
      selectSubtitleTrack(index: number) {
        heard.push(`subtitles ${index}`);
        return index <= -100;
      },
      // Stays pending until a test calls `findOnline`, so the test decides when the online
      // subtitles arrive.
      loadOnlineChoices: () =>
        new Promise((resolve) => {
          findOnline = resolve;
        }),
      subtitleOffsetState: () => ({ available: true, label: '+0.25 s' }),
      openSubtitleOffset: () => heard.push('sync'),
      cycleSubtitleSize: () => heard.push('size'),
      cycleSubtitleStyle: () => heard.push('style'),
    },
    media: {
      getVolume: () => level,
      // Telling of the change is what makes the menu draw the new level; the key press itself only
      // calls this method.
      stepVolume(direction: number) {
        level += direction * 0.05;
        playingChanges.tell();
      },
    },
    pictureFormat: { aspectModeLabel: () => 'Auto', cycleAspectMode: () => heard.push('format') },
  });
  menu = new PlayerMenu(document.querySelector<HTMLElement>('#view-player')!, player, {
    onAction: (colour) => heard.push(colour),
  });
});

const rows = () => [...document.querySelectorAll('.panel-row')].map(({ textContent }) => words(textContent));
const focused = () => words(document.querySelector('.focused')?.textContent);
const words = (text: string | null | undefined) => text?.replace(/\s+/g, ' ').trim();
const press = (...actions: KeyAction[]) => {
  for (const action of actions) menu.handleAction(action);
};

test('offers what there is to choose', () => {
  menu.show();
  expect(rows()).toEqual([
    ...['Program Guide', 'Toggle Favorite', 'Channel Info', 'Settings', 'Picture format Auto'],
    ...['Audio Track German', 'Subtitles Off', 'Video volume 50%'],
  ]);
  // show() returns at once while the menu is open, so it has to be hidden before the changed
  // player can be drawn.
  menu.hide();
  playing = null;
  audio = [track(0, 'English')];
  subtitles = [];
  menu.show();
  expect(rows()).toEqual(['Picture format Auto', 'Video volume 50%']);
});

test('a long name of a track is shortened, not what the row is called', () => {
  audio = [
    track(0, 'Deutsch (Dolby Digital Plus, 5.1, Hörfassung für Blinde)', { active: true }),
    track(1, 'English'),
  ];
  menu.show();
  // A name that wrapped onto a second line would make its label taller, so a single height among
  // all labels proves that none did.
  const heights = [...document.querySelectorAll('.panel-label')].map((label) => label.clientHeight);
  expect(new Set(heights).size).toBe(1);
});

test('left and right change the volume, on its row alone', async () => {
  menu.show();
  // The focus is on the first row here, so this key must leave the volume alone.
  press('left');
  expect(menu.adjustingVolume).toBe(false);
  // Twenty steps overshoot the list and the focus stops at its last row, the volume. Two steps up
  // and one down make 0.5 + 0.05 + 0.05 - 0.05 = 0.55. The row is redrawn only after the player's
  // change is told, hence the wait.
  press(...Array<KeyAction>(20).fill('down'), 'right', 'right', 'left');
  await vi.waitFor(() => expect([menu.adjustingVolume, focused()]).toEqual([true, 'Video volume 55%']));
});

test('a picker leads back to the main list, one opened alone closes and never hides by itself', () => {
  vi.useFakeTimers();
  menu.show();
  // Five steps from the first row lead to the audio row, which opens the picker on the chosen
  // track.
  press(...Array<KeyAction>(5).fill('down'), 'select');
  expect(focused()).toBe('✓ German');
  press('up', 'select');
  expect([focused(), menu.handleBack()]).toEqual(['Program Guide', false]);
  vi.advanceTimersByTime(5000);
  expect(menu.visible).toBe(false);

  menu.showAudio();
  vi.advanceTimersByTime(60_000);
  expect([menu.visible, menu.handleBack()]).toEqual([true, false]);
  press('select');
  expect([menu.visible, heard]).toEqual([false, ['audio 0', 'audio 1']]);
  vi.useRealTimers();
});

test('the focus stays on its subtitle when online ones arrive, and on its place when more are shown', async () => {
  menu.showSubtitles();
  expect(focused()).toBe('✓ Off');
  press('down');
  // The new entry goes in front of English and moves it down by one row, so a focus kept by number
  // would land on "Found".
  subtitles = [track(-101, 'Found'), ...subtitles];
  findOnline(true);
  await vi.waitFor(() => expect(rows()).toContain('Found'));
  expect(focused()).toBe('English');

  press('down');
  // The list changes before the key is pressed, but the menu still holds the rows it drew last, so
  // select hits the entry with -100. The redraw then keeps the focus by number, where "Another"
  // stands now.
  subtitles = [...subtitles.slice(0, 2), track(-102, 'Another')];
  press('select');
  expect([focused(), menu.visible, heard]).toEqual(['Another', true, ['subtitles -100']]);
});

test('the question about the next episode takes the menu’s place', async () => {
  menu.showAudio();
  // Setting the flag does nothing by itself: the menu looks at it only when a change is told and
  // its drawing runs.
  Object.assign(player, { isEpisodePromptVisible: true });
  playingChanges.tell();
  await expect.poll(() => menu.visible).toBe(false);
});
