/** Where the service that comes with the application on some televisions answers. Other hosts never have one. */

import { CONFIG } from '../../config/config';

const PORTS_END = 65_536;

let servicePort: number | null = null;

/** Null forgets the port; what can't be a port changes nothing. */
export function setServicePort(port: number | null): void {
  if (port === null || (port > 0 && port < PORTS_END)) servicePort = port;
}

/** Null while no service is known to run. */
export function serviceBaseUrl(): string | null {
  return servicePort === null ? null : `http://${CONFIG.SERVICE_HOST}:${servicePort}`;
}
