import { expect, test } from 'vitest';
import { CallLog } from './call-log';
import { PlayerView, type PointerPlace } from './player-view';
import type { Screens } from './screens';

const PLACE: PointerPlace = { x: 900, y: 500, overDisplay: false, overSidebar: false, overMenu: false };

interface Open {
  sidebar?: boolean;
  menu?: boolean;
  film?: boolean;
  typing?: boolean;
}

function overPicture({ sidebar = false, menu = false, film = false, typing = false }: Open = {}) {
  const log = new CallLog();
  const screens = {
    player: { isVod: () => film, showOSD: () => log.calls.push('display') },
    sidebar: log.standIn('sidebar', {
      visible: sidebar,
      pointerDismissX: 460,
      keyboardOn: typing,
      handlePointerMove: () => false,
    }),
    menu: log.standIn('menu', { visible: menu }),
  } as unknown as Screens;
  const view = new PlayerView(screens, { onToggleFavorite: () => {} });
  const at = (place: Partial<PointerPlace>) => {
    view.pointerAt({ ...PLACE, ...place });
    return log.take().filter((call) => !call.startsWith('sidebar.handlePointerMove'));
  };
  return { at };
}

test.each<[Partial<PointerPlace>, Open, string[]]>([
  [{ x: 79 }, {}, ['sidebar.show']],
  [{ x: 79 }, { film: true }, []],
  [{ x: 79 }, { menu: true }, ['menu.hide']],
  [{ x: 79, overDisplay: true, y: 950 }, {}, ['display']],
  [{ x: 461 }, { sidebar: true }, ['sidebar.hide']],
  [{ x: 461 }, { sidebar: true, typing: true }, []],
  [{ x: 461, overSidebar: true }, { sidebar: true }, []],
  [{ x: 1600, overMenu: true }, { menu: true }, ['menu.resetTimer']],
  [{ x: 1500 }, { menu: true }, ['menu.hide']],
  [{ x: 1500 }, { menu: true, film: true }, []],
  [{ y: 901 }, { film: true }, ['display']],
])('at %j with %j open: %j', (place, open, expected) => {
  expect(overPicture(open).at(place)).toEqual(expected);
});

test('the right edge opens the menu once for each visit', () => {
  const { at } = overPicture();
  expect(at({ x: 1850 })).toEqual(['menu.show']);
  expect(at({ x: 1900 })).toEqual([]); // a key has closed it meanwhile
  at({ x: 1840 });
  expect(at({ x: 1850 })).toEqual(['menu.show']);
});
