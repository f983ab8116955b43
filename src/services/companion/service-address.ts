/** Where the service that comes with the application on some televisions answers. Other hosts never have one. */

import { CONFIG } from '../../config/config';
import { fetchWithTimeout } from '../net/fetch-text';

const PORTS_END = 65_536;
const ANSWER_WITHIN_MS = 4000;

let servicePort: number | null = null;

/** Null forgets the port; what can't be a port changes nothing. */
export function setServicePort(port: number | null): void {
  if (port === null || (port > 0 && port < PORTS_END)) servicePort = port;
}

/** Null while no service is known to run. */
export function serviceBaseUrl(): string | null {
  return servicePort === null ? null : `http://${CONFIG.SERVICE_HOST}:${servicePort}`;
}

/** Fails for every answer but a success. The time limit also covers the answer's body. */
export function askService(url: string, init: RequestInit = {}): Promise<Response> {
  const signal = AbortSignal.timeout(ANSWER_WITHIN_MS);
  return fetchWithTimeout(url, { ...init, signal }, ANSWER_WITHIN_MS);
}
