import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { findBrowser } from './desktop/find-browser.ts';

/** Page and worker code is tested in a real browser; the desktop host and the sample provider in Node. */
export default defineConfig({
  test: {
    projects: [
      {
        envPrefix: 'ORVU_',
        publicDir: 'assets',
        optimizeDeps: { include: ['hls.js', 'mpegts.js', 'shaka-player'] },
        test: {
          name: 'browser',
          include: ['src/**/*.test.ts'],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({
              launchOptions: {
                executablePath: findBrowser() ?? undefined,
                args: [
                  '--autoplay-policy=no-user-gesture-required',
                  '--disable-background-networking',
                  '--enable-blink-features=AudioVideoTracks',
                ],
              },
            }),
            instances: [{ browser: 'chromium', viewport: { width: 1920, height: 1080 } }],
          },
        },
      },
      {
        test: {
          name: 'node',
          environment: 'node',
          include: ['desktop/**/*.test.ts', 'tests/provider/**/*.test.ts'],
        },
      },
      {
        test: {
          name: 'e2e',
          environment: 'node',
          include: ['tests/e2e/**/*.e2e.ts'],
          testTimeout: 60_000,
        },
      },
    ],
  },
});
