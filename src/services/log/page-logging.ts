/** What the page logs about itself: errors that nobody caught, and one line that describes the run. */

import { engineVersion } from '../../platform/web-engine';
import { createLogger } from './logger';

/**
 * Call it once per page: each further call adds another pair of listeners, and errors would be
 * logged repeatedly.
 */
export function installGlobalErrorLogging(): void {
  const logger = createLogger('GlobalError');
  window.addEventListener('error', (event) => {
    const { message, filename, lineno: line, colno: col } = event;
    // Code can throw any value, and only an `Error` is sure to be asked for its stack.
    const stack: unknown = event.error instanceof Error ? event.error.stack : undefined;
    logger.error('Uncaught error:', { message, filename, line, col, stack });
  });
  window.addEventListener('unhandledrejection', (event) => {
    logger.error('Unhandled promise rejection:', event.reason);
  });
}

export function logEnvironment(version: string): void {
  const agent = navigator.userAgent;
  const viewport = `${window.innerWidth}x${window.innerHeight}`;
  const parts = [
    ['App', version],
    ['Chromium', engineVersion(agent) || '?'],
    ['webOS', webosVersion(agent)],
    ['Viewport', viewport],
    ['UA', agent],
  ];
  // Flattens the pairs into one line, as in "App 1.2 | Chromium 108 | webOS no".
  createLogger('Env').info(...parts.flatMap((part, index) => (index === 0 ? part : ['|', ...part])));
}

function webosVersion(userAgent: string): string {
  // Accepts the spelling with a zero too; "Web0S" without a slash and number gives "detected".
  const marker = /web0?s(?:\/([\d.]+))?/i.exec(userAgent);
  return marker ? (marker[1] ?? 'detected') : 'no';
}
