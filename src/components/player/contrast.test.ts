/*
 * Renders the real panels of the player once into one view and then checks, for each theme paired
 * with each overlay style, that their texts keep enough contrast. The style sheets are loaded
 * because the colours are read with getComputedStyle. A case only changes two attributes on the
 * root element and measures the same elements again. For each text the backgrounds around it are
 * painted over a white and a black picture on a canvas of one pixel, so translucent layers blend
 * as a browser blends them, and the luminances before and after the text colour give the ratio.
 */
import '../../../css/tokens.css';
import '../../../css/themes.css';
import '../../../css/main.css';
import '../../../css/navigation.css';
import '../../../css/channels.css';
import '../../../css/player.css';
import '../../../css/player-panels.css';
import { beforeAll, expect, test } from 'vitest';
import { OVERLAY_STYLES, THEMES } from '../../config/appearance';
import { channelStore } from '../../services/channels/channel-store';
import { StorageService } from '../../services/storage/storage-service';
import { dvrState } from './dvr-window';
import { EpisodePanel } from './menu/episode-panel';
import { PlayerMenu } from './menu/player-menu';
import { SubtitleOffsetOverlay } from './menu/subtitle-offset-overlay';
import { PlayerOsd } from './osd/player-osd';
import { channel, film, NEWS_ON_SCREEN, programme, standInPlayer } from './player.fixture';
import { Sidebar } from './sidebar/sidebar';

type Rgb = [red: number, green: number, blue: number];

/** Every panel over the picture, with a playing row, a focused one and labels of each kind. */
beforeAll(async () => {
  await StorageService.init();
  document.body.innerHTML = `<div id="view-player" class="view"><div id="player-osd"></div>
    <div id="player-sidebar"></div><div id="player-menu"></div><div id="subtitle-offset"></div></div>`;
  // Without this a change of theme would fade in, and getComputedStyle would return colours from
  // the start of the fade.
  document.head.append(
    Object.assign(document.createElement('style'), { textContent: '* { transition: none !important }' }),
  );
  const view = document.querySelector<HTMLElement>('#view-player')!;
  const news = channel('News');
  const channels = [news, channel('Sport'), channel('Film')].map((one) => ({ ...one, group: 'Some group' }));
  await channelStore.holdChannels({ channels, epgSources: [] }, () => true);
  const start = Date.now();
  const title = programme('Title', { start, stop: start + 1, description: 'About it' });
  // The position of 5 in a window of 60 is 55 seconds behind live, more than the tolerance of 10,
  // so atLiveEdge is false here.
  new PlayerOsd(view, {
    getSnapshot: () => ({
      ...NEWS_ON_SCREEN,
      dvr: dvrState({ start: 0, end: 60, length: 60 }, 5, 10),
      nowPlaying: title,
      upcoming: title,
      streamInfo: {
        dimensions: '1 x 1',
        resolution: { label: '4K', tier: 'uhd' },
        hdr: 'HDR',
        drm: '',
        fps: '',
        videoCodec: '',
        audioCodec: '',
        audio: '',
        subtitle: '',
      },
      buttons: [
        { id: 'volume', label: 'Volume', value: '5%' },
        { id: 'favorite', label: 'Favorite', active: true },
      ],
    }),
    onChange() {},
    canAutoReveal: () => true,
    canSeek: () => true,
    onSeekFraction() {},
    onPauseToggle() {},
    onGoLive() {},
    onResync() {},
    onPlayNext() {},
    onCancelNext() {},
    onButton() {},
    onVolumeStep() {},
    onVolumeLevel() {},
    onMuteToggle() {},
  }).show();
  const sidebar = new Sidebar(view, standInPlayer({}), { onSelectChannel() {} });
  sidebar.show();
  sidebar.handleAction('left');
  // One active and one inactive track, so that the menu has both states to draw.
  const audio = [1, 2].map((index) => ({
    index,
    label: `${index}`,
    lang: '',
    active: index === 1,
    available: true,
  }));
  const player = standInPlayer({
    getCurrentChannel: () => news,
    tracks: { getAudioTracks: () => audio },
  });
  new PlayerMenu(view, player, { onAction() {} }).show();
  const tracks = { subtitleOffset: 0, activeSubtitleCues: [{ start: 1, end: 2, text: 'Line' }] };
  const timed = standInPlayer({ hideOSD() {}, tracks });
  new SubtitleOffsetOverlay(view.querySelector('#subtitle-offset'), timed).open();
  const episodes = new EpisodePanel(view, { onPlay() {}, onClose() {} });
  episodes.show([film('1', { searchMeta: { season: 1 } }), film('2')], '2');
  // What is drawn anew meanwhile ends its animations early.
  await Promise.allSettled(document.getAnimations().map(({ finished }) => finished));
});

const canvas = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })!;

/** Paints colours over each other, as the screen does. */
function painted(colours: readonly string[]): Rgb {
  // What the previous call painted would otherwise shine through translucent colours.
  canvas.clearRect(0, 0, 1, 1);
  for (const colour of colours) {
    canvas.fillStyle = colour;
    canvas.fillRect(0, 0, 1, 1);
  }
  // The alpha byte is dropped: the picture at the bottom is opaque, so the pixel is too.
  return [...canvas.getImageData(0, 0, 1, 1).data].slice(0, 3) as Rgb;
}

/**
 * Relative luminance as WCAG defines it, from 0 for black to 1 for white. The sRGB parts are made
 * linear before they are weighted.
 */
function luminance(colour: Rgb): number {
  const [red, green, blue] = colour.map((part) => {
    const share = part / 255;
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  }) as Rgb;
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function contrast(text: Element, picture: string): number {
  const under = [picture];
  const backgrounds: string[] = [];
  // Starts at the text's own element and puts each parent in front, so the outermost background is
  // painted first. The view's own background is left out, as the picture takes its place.
  for (let at: Element | null = text; at; at = at.parentElement) {
    if (at.id === 'view-player') break;
    backgrounds.unshift(getComputedStyle(at).backgroundColor);
  }
  under.push(...backgrounds);
  // Sorted because the text may be lighter or darker than its ground. White on black gives 1.05 /
  // 0.05 = 21, equal colours give 1.
  const [light, dark] = [painted(under), painted([...under, getComputedStyle(text).color])]
    .map(luminance)
    .sort((a, b) => b - a) as [number, number];
  return (light + 0.05) / (dark + 0.05);
}

const cases = THEMES.flatMap(({ id }) => OVERLAY_STYLES.map((overlay) => [id, overlay.id] as const));

test.each(cases)('texts over the picture can be read: %s, %s', (theme, overlay) => {
  document.documentElement.dataset.theme = theme;
  document.documentElement.dataset.overlay = overlay;
  // Keeps elements that hold text themselves; a mere wrapper would be measured with a colour
  // nobody sees.
  const texts = [...document.querySelectorAll('#view-player *')].filter((element) =>
    [...element.childNodes].some((node) => node.nodeType === Node.TEXT_NODE && node.textContent?.trim()),
  );
  // The two extremes of what a video can show through a translucent panel.
  const poor = ['#fff', '#000'].flatMap((picture) =>
    texts.flatMap((text) => {
      const ratio = contrast(text, picture);
      const name = `${text.className} in ${text.closest('.focused, .playing, .selected')?.className}`;
      // 4.5 is the WCAG AA minimum for text of normal size.
      return ratio < 4.5 ? [`${name} on ${picture}: ${ratio.toFixed(2)}`] : [];
    }),
  );
  // Rows of one kind yield the same line, so duplicates are dropped. Comparing the whole list
  // shows all poor texts of a case at once.
  expect([...new Set(poor)]).toEqual([]);
});
