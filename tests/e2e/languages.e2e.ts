/*
 * Walks through the screens in English, switches to Russian, and walks through them again before
 * and after a restart. Meanwhile `keepTexts` collects in the page, in `window.shown`, each text
 * that gets painted, and `englishOn` reads that set from the test and returns what matches an
 * English message. `walk` starts and ends on the live list, so that one walk can follow another.
 */
import { expect, test } from 'vitest';
import { MESSAGES_EN } from '../../src/i18n/messages/en.ts';
import { MESSAGES_RU } from '../../src/i18n/messages/ru.ts';
import { type App, openApp, withAccount } from './app.ts';
import { buildFor, sampleProvider } from './sample.ts';

/** Runs in the page: keeps every text and label that is painted, if only for one frame. */
const keepTexts = () => {
  // A set, as the same text is met again in frame after frame.
  const shown = new Set<string>();
  // An element that is transparent or hidden by its visibility counts as not shown, though it has
  // a box.
  const isShown = (element: Element | null) =>
    element?.checkVisibility({ opacityProperty: true, visibilityProperty: true });
  const painted = new ResizeObserver(() => {
    const texts = document.createTreeWalker(document, NodeFilter.SHOW_TEXT);
    while (texts.nextNode()) {
      const { textContent, parentElement } = texts.currentNode;
      if (textContent?.trim() && isShown(parentElement)) shown.add(textContent.trim());
    }
    for (const element of document.querySelectorAll('[aria-label], [placeholder]')) {
      const label = element.getAttribute('aria-label') ?? element.getAttribute('placeholder');
      if (label && isShown(element)) shown.add(label);
    }
  });
  // Observing an element anew makes the observer report once even if its size is unchanged. `look`
  // therefore disconnects and observes in each frame, and the report comes after the layout and
  // just before the paint, when the DOM holds what the viewer gets to see.
  const look = () => {
    painted.disconnect();
    painted.observe(document.documentElement); // answers after all that draws in this frame
    requestAnimationFrame(look);
  };
  requestAnimationFrame(look);
  Object.assign(window, { shown });
};

/**
 * Puts a backslash before the characters that mean something in a regular expression, so that a
 * full stop in a message matches only a full stop.
 */
const escaped = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

/** English texts with a word in them; a placeholder stands for a word or number. */
const ENGLISH = Object.values<string | { one: string; other: string }>(MESSAGES_EN)
  .flatMap((message) => (typeof message === 'string' ? message : [message.one, message.other]))
  .filter((text) => /[a-z]{3}/i.test(text.replace(/\{\w+\}/g, '')))
  .filter((text) => !Object.values<unknown>(MESSAGES_RU).includes(text))
  .map(
    (text) =>
      new RegExp(
        `^${text
          .split(/\{\w+\}/)
          .map(escaped)
          .join('\\S+')}$`,
      ),
  );

async function englishOn(app: App): Promise<string[]> {
  // A Set does not survive the way out of the page as a value, so it is spread into an array
  // there.
  const shown = await app.page.evaluate(() => [...(window as unknown as { shown: Set<string> }).shown]);
  // The patterns are anchored at both ends and take one run of non-blanks per placeholder: "{n}
  // films" would match "12 films" but not "12 new films". Text from the provider that merely
  // contains an English word is therefore not reported.
  return shown.filter((text) => ENGLISH.some((english) => english.test(text)));
}

const tab = (app: App, section: string) => app.page.locator(`.tab-bar [data-section="${section}"]`).click();

/** Every screen, with a text that stands there. */
async function walk(app: App, texts: typeof MESSAGES_EN | typeof MESSAGES_RU): Promise<void> {
  await app.see(texts['nav.live']);
  await app.see('[data-live-group-key]');
  await tab(app, 'epg');
  await app.see(texts['epg.layoutGrid']);
  await tab(app, 'movies');
  await app.see(texts['genre.popularNow']);
  await tab(app, 'settings');
  await app.see(texts['settings.saveApply']);
  // The player's texts show only over a playing channel, so the walk goes from the list to the
  // preview and on to full screen, and leaves with two Backs.
  await tab(app, 'live');
  await app.press('down', 'ok');
  await app.playing('preview');
  await app.press('ok');
  await app.playing('full screen');
  await app.press('down');
  await app.see(texts['player.buttonVolume']);
  await app.press('back', 'back');
  await app.see('[data-live-group-key]');
}

test('another language shows everywhere once it is saved, and from the first frame of the next start', async () => {
  const provider = await sampleProvider();
  const app = await openApp({
    page: buildFor(provider),
    ...withAccount(provider.account),
    before: keepTexts,
  });
  await walk(app, MESSAGES_EN);

  await tab(app, 'settings');
  await app.press('right', 'ok');
  // Compares the whole text and has no limit of its own: if the language were not in the list,
  // only the test's timeout would end this.
  while ((await app.focused()) !== 'Русский') await app.press('down');
  await app.press('ok');
  // Still looked up by its English text, because the language changes only with this click.
  await app.page.getByText(MESSAGES_EN['settings.saveApply']).click();
  await app.see(MESSAGES_RU['nav.live']);
  // Cleared only once a Russian text is there. Otherwise the English texts of the first walk, and
  // of the moment of saving, would count against the second.
  await app.page.evaluate(() => (window as unknown as { shown: Set<string> }).shown.clear());
  await walk(app, MESSAGES_RU);
  expect(await englishOn(app)).toEqual([]);

  // Nothing is cleared after this restart, so English that is caught on the way to the Russian
  // screens fails the test too.
  await app.restart();
  await walk(app, MESSAGES_RU);
  expect(await englishOn(app)).toEqual([]);
  expect(app.errors()).toEqual([]);
});
