import { cpSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openBrowserWindow } from '../../desktop/browser-window.ts';
import { findBrowser } from '../../desktop/find-browser.ts';
import { startProvider } from '../provider/provider.ts';

/** A page in the application's place that tries what a page can try, and reports to the provider's log. */
const PAGE = (provider: string) => `<!doctype html><title>Page</title>
<a id="link" href="https://example.com/help" target="_blank">Help</a>
<script>
  const marked = parent.orvuHost;
  const report = (facts) => fetch('${provider}/report?' + new URLSearchParams(facts));
  onload = () => setTimeout(async () => {
    await fetch('${provider}/stream', { headers: { 'X-Orvu-User-Agent': 'Old Set-Top Box' } });
    await fetch('${provider}/private/list', { headers: { Authorization: 'Basic YTpi' } });
    const video = document.createElement('video');
    video.src = '${provider}/private/film.mp4';
    await new Promise((done) => (video.onerror = done));
    const { width } = parent.document.querySelector('iframe').getBoundingClientRect();
    await report({ marked, page: innerWidth + 'x' + innerHeight, scale: (width / 1920).toFixed(4) });
    document.querySelector('#link').click();
    window.open('mailto:someone@example.com');
    location.href = '${provider}/elsewhere';
    setTimeout(async () => {
      await report({ still: location.pathname });
      window.close();
    }, 500);
  }, 100);
</script>`;

test('the window keeps the page in, sends links out and closes with it', async () => {
  const provider = await startProvider();
  const folder = mkdtempSync(join(tmpdir(), 'orvu-window-'));
  onTestFinished(async () => {
    await provider.close();
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  });
  const appDir = join(folder, 'app');
  cpSync(resolve(process.env.ORVU_APP_DIR ?? 'dist/app'), appDir, { recursive: true });
  writeFileSync(join(appDir, 'index.html'), PAGE(provider.url));
  const openLink = vi.fn();

  const window = await openBrowserWindow({
    browser: findBrowser() ?? '',
    appDir,
    profile: join(folder, 'profile'),
    openLink,
    switches: ['--headless', '--screen-info={1920x800}'],
  });
  await window.closed;

  const [first, last] = provider.log
    .to('/report')
    .map(({ search }) => Object.fromEntries(new URLSearchParams(search)));
  expect(first).toEqual({ marked: 'true', page: '1920x1080', scale: '0.7407' });
  expect(last).toEqual({ still: '/index.html' });
  expect(provider.log.to('/elsewhere')).toEqual([]);
  expect(openLink.mock.calls).toEqual([['https://example.com/help']]);
  const [stream] = provider.log.to('/stream');
  expect(stream?.headers).toMatchObject({ 'user-agent': 'Old Set-Top Box' });
  expect(stream?.headers).not.toHaveProperty('x-orvu-user-agent');
  const [film] = provider.log.to('/private/film.mp4');
  expect(film?.headers).toMatchObject({ authorization: 'Basic YTpi' });
});
