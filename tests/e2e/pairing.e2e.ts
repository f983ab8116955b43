/*
 * Adds sources from a second page that plays the phone, while the first page shows the pairing
 * code as the TV would. `sendFromPhone` reads the code off the screen, opens the phone's page with
 * it and sends the form; the tests then watch what the TV makes of it. Both pages live in one
 * browser context, which lets the last test step in between them.
 */
import { expect, test } from 'vitest';
import type { Provider } from '../provider/provider.ts';
import { type App, openApp, withPlaylist } from './app.ts';
import { buildFor, sampleProvider } from './sample.ts';

const codeOnScreen = async (app: App): Promise<string> =>
  (await app.page.locator('.pair-code').textContent())!.trim();

/** Opens the phone's page as the QR code does, and fills it in. */
async function sendFromPhone(app: App, provider: Provider, fields: Record<string, string>): Promise<void> {
  const phone = await app.page.context().newPage();
  await phone.setViewportSize({ width: 390, height: 844 });
  // The code is shown in two halves, and the blank between them is taken out: "ABC 123" would
  // become "ABC123". It stands behind the "#", a part of the address that browsers do not send to
  // the server.
  await phone.goto(`${provider.url}/add#${(await codeOnScreen(app)).replace(' ', '')}`);
  for (const [name, value] of Object.entries(fields)) await phone.fill(`[name="${name}"]`, value);
  await phone.getByRole('button').click();
  // The page may close only after this, as closing it earlier could cut off the request.
  await phone.getByText('Sent. Look at your TV.').waitFor();
  await phone.close();
}

test('a phone adds the first source on the Welcome screen, and another one on the settings page', async () => {
  const provider = await sampleProvider();
  const page = buildFor(provider);
  const app = await openApp({ page });
  await app.see('.pair-code');
  // `translateX(0)` moves nothing by itself, but a transformed parent becomes the frame of
  // reference for fixed descendants. A panel placed relative to the window would jump here, so the
  // distance has to be 0.
  const jump = await app.page.locator('.welcome-phone').evaluate((panel) => {
    const { x } = panel.getBoundingClientRect();
    panel.parentElement!.style.transform = 'translateX(0)'; // as while the step opens
    return panel.getBoundingClientRect().x - x;
  });
  expect(jump).toBe(0);
  const { server, username, password } = provider.account;
  await sendFromPhone(app, provider, { address: server, username, password });
  await app.see('Step 1 of');
  await app.press('back');
  await app.see('Meridian World');

  provider.answer('/mine.m3u', {
    body: `#EXTM3U\n#EXTINF:-1,My own channel\n${provider.url}/hls/101/hd.m3u8\n`,
  });
  await app.page.locator('[data-section="settings"]').click();
  await app.see('.pair-code');
  const notices = await app.messagesIn('.toast', ['Added from your phone.']); // gone before the phone's page is
  await sendFromPhone(app, provider, { address: `${provider.url}/mine.m3u`, name: 'Mine' });
  await expect.poll(notices).toEqual(['Added from your phone.']);
  await app.see('My own channel');
  expect(app.console.join('\n')).not.toContain(password);
});

test('a box with one byte changed adds nothing and leads to a new code', async () => {
  const provider = await sampleProvider();
  const app = await openApp({ page: buildFor(provider), ...withPlaylist(provider.playlistUrl) });
  await app.page.locator('[data-section="settings"]').click();
  await app.see('.pair-code');
  const first = await codeOnScreen(app);
  const relay = `${provider.url}/v1/pair/${first.replace(' ', '')}`;
  // Set on the context, so it also covers the phone's page that is opened later.
  await app.page.context().route('**/box', async (route) => {
    const box = route.request().postDataJSON() as { sealed: string };
    const bytes = Buffer.from(box.sealed, 'base64');
    // Flips the lowest bit of the first byte, 0x4e to 0x4f for instance; the length and the other
    // fields of the box stay as they were.
    bytes[0]! ^= 1;
    // Sent from Node and not from the browser, so the route does not catch it again.
    await fetch(`${relay}/box`, {
      method: 'POST',
      body: JSON.stringify({ ...box, sealed: bytes.toString('base64') }),
    });
    // The phone is told that all went well; only the TV can notice the change.
    await route.fulfill({ status: 204 });
  });
  await sendFromPhone(app, provider, { address: `${provider.url}/mine.m3u` });
  await expect.poll(() => codeOnScreen(app), { timeout: 20_000 }).not.toBe(first);
  const stored = await app.page.evaluate(() => JSON.parse(localStorage.getItem('iptv_playlists')!).length);
  // The one playlist is the one that the app was opened with.
  expect(stored).toBe(1);
});
