import { platform } from '../../platform/platform';

/** A phone may send its source to every host but a plain browser, where typing is no trouble. */
export function pairingSupported(): boolean {
  return platform.id !== 'browser';
}
