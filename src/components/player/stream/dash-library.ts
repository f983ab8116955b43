/** Loads the DASH engine's library when the first DASH stream is met, and prepares it once. */

import type Shaka from 'shaka-player';
import { createLogger } from '../../../services/log/logger';

export type DashLibrary = typeof Shaka;

/** ClearKey keys travel as a licence answer inside its own address. */
const INLINE_LICENSE = 'data:application/json;base64,';

const log = createLogger('DashEngine');

let loading: Promise<DashLibrary> | null = null;

/** One load for all who ask; after a failure the next one tries again. */
export function loadDashEngine(importLibrary = importShaka): Promise<DashLibrary> {
  loading ??= importLibrary()
    .then(prepareDashEngine)
    .catch((error: unknown) => {
      loading = null;
      log.warn('The DASH engine failed to load', 'event=playback.dash.library.failed', error);
      throw error;
    });
  return loading;
}

async function importShaka(): Promise<DashLibrary> {
  return (await import('shaka-player')).default;
}

/** Throws when the host can't run the engine. */
function prepareDashEngine(shaka: DashLibrary): DashLibrary {
  shaka.polyfill.installAll();
  if (!shaka.Player.isBrowserSupported()) {
    throw new Error('This browser lacks the media source or encrypted media features of the DASH engine');
  }
  const { NetworkingEngine } = shaka.net;
  NetworkingEngine.registerScheme(
    'data',
    (address, request, type) => {
      const inline = type === NetworkingEngine.RequestType.LICENSE && address.startsWith(INLINE_LICENSE);
      const answer = inline
        ? Promise.resolve({
            uri: address,
            originalUri: address,
            originalRequest: request,
            headers: { 'content-type': 'application/json' },
            data: Uint8Array.from(atob(address.slice(INLINE_LICENSE.length)), (byte) => byte.charCodeAt(0)),
          })
        : Promise.reject(new Error('Unsupported inline JSON license request'));
      return shaka.util.AbortableOperation.notAbortable(answer);
    },
    NetworkingEngine.PluginPriority.FALLBACK,
  );
  return shaka;
}
