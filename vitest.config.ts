import { playwright } from '@vitest/browser-playwright';
import type { Plugin } from 'vite';
import { defineConfig, type TestProjectInlineConfiguration } from 'vitest/config';
import { findBrowser } from './desktop/find-browser.ts';
import { LEFT_OUT } from './vite.config.ts';

/** A busy machine makes tests slow, not wrong. */
const PATIENT = { setupFiles: ['tests/patience.ts'], expect: { poll: { timeout: 30_000 } } };

/**
 * Sends code to the page without its source maps, which are larger than the code and made anew for each request. The
 * places of errors are looked up here, not in the page.
 */
const withoutSourceMaps: Plugin = {
  name: 'without-source-maps',
  configureServer({ environments: { client } }) {
    const transform = client.transformRequest.bind(client);
    client.transformRequest = async (...request) => {
      const result = await transform(...request);
      return result && { ...result, map: { mappings: '' } };
    };
  },
};

/** Page and worker code runs in a real browser, with the page's own switches. */
function inBrowser(name: string, include: string): TestProjectInlineConfiguration {
  return {
    envPrefix: 'ORVU_',
    publicDir: 'assets',
    plugins: [withoutSourceMaps],
    resolve: { alias: LEFT_OUT },
    optimizeDeps: {
      include: ['assjs', 'fflate', 'hls.js', 'mpegts.js', 'shaka-player'],
      exclude: ['jassub'], // it finds its worker and its font beside itself
    },
    test: {
      ...PATIENT,
      name,
      include: [include],
      testTimeout: 180_000,
      globalSetup: ['tests/provider/for-pages.ts'],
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
              '--disable-features=WebUIOmniboxPopup,WebUIOmniboxAimPopup', // two processes a page for an address bar
              '--enable-blink-features=AudioVideoTracks',
            ],
          },
        }),
        instances: [{ browser: 'chromium', viewport: { width: 1920, height: 1080 } }],
      },
    },
  };
}

function inNode(name: string, include: string[]): TestProjectInlineConfiguration {
  return { test: { ...PATIENT, name, environment: 'node', include, testTimeout: 60_000 } };
}

const benchmarks = inBrowser('bench', 'src/**/*.bench.ts');

export default defineConfig({
  test: {
    silent: 'passed-only',
    browser: { connectTimeout: 300_000 }, // read here, not in the projects: a busy machine takes its time
    projects: [
      inBrowser('browser', 'src/**/*.test.ts'),
      inNode('node', ['desktop/**/*.test.ts', 'tests/provider/**/*.test.ts']),
      // Each of these opens a browser of its own and plays films in it.
      {
        test: {
          ...PATIENT,
          name: 'e2e',
          include: ['tests/e2e/**/*.e2e.ts'],
          globalSetup: ['tests/e2e/sample-build.ts'],
          testTimeout: 300_000,
          maxWorkers: 4,
          isolate: false, // what drives the browser, and the sample provider, load for seconds
          unstubEnvs: true,
        },
      },
      { ...benchmarks, test: { ...benchmarks.test, testTimeout: 120_000, fileParallelism: false } },
    ],
  },
});
