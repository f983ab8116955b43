/** Where the viewer's settings, lists and caches live on this machine. */

import { homedir } from 'node:os';
import { join, resolve } from 'node:path';

const NAME = 'Orvu IPTV';

/** `ORVU_USER_DATA` names another folder, so that a second profile can be kept apart. */
export function profileFolder(env: NodeJS.ProcessEnv = process.env, platform = process.platform): string {
  if (env.ORVU_USER_DATA) return resolve(env.ORVU_USER_DATA);
  if (platform === 'darwin') return join(homedir(), 'Library', 'Application Support', NAME);
  if (platform === 'win32') return join(env.APPDATA ?? join(homedir(), 'AppData', 'Roaming'), NAME);
  return join(env.XDG_CONFIG_HOME ?? join(homedir(), '.config'), NAME);
}
