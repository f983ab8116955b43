/** Gets what `npm start` misses: `build`, `browser`. */

import { findElectron } from '../desktop/electron-window.ts';
import { hasDisplay } from '../desktop/find-browser.ts';
import { buildAll, provideBrowser } from './prepare.ts';

const missing = process.argv.slice(2);
if (missing.includes('build')) {
  console.log('Building Orvu …');
  await buildAll();
}
// Without a display no window can open, and Electron replaces a browser, so either case skips the
// search and download.
if (missing.includes('browser') && hasDisplay() && !findElectron()) provideBrowser();
