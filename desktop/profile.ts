/**
 * The folder with the viewer's settings, lists and caches: where it is, the one copy that may use it at a time, and what
 * a browser has to find in it.
 */

import { createHash } from 'node:crypto';
import {
  existsSync,
  mkdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { connect, createServer } from 'node:net';
import { homedir, hostname, tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { BROWSER_ORIGIN } from './window-rules.ts';

const NAME = 'Orvu IPTV';

/** `ORVU_USER_DATA` names another folder, so that a second profile can be kept apart. */
export function profileFolder(env: NodeJS.ProcessEnv = process.env, platform = process.platform): string {
  if (env.ORVU_USER_DATA) return resolve(env.ORVU_USER_DATA);
  if (platform === 'darwin') return join(homedir(), 'Library', 'Application Support', NAME);
  if (platform === 'win32') return join(env.APPDATA ?? join(homedir(), 'AppData', 'Roaming'), NAME);
  return join(env.XDG_CONFIG_HOME ?? join(homedir(), '.config'), NAME);
}

export interface RunningCopy {
  onSecondStart(handler: () => void): void;
  end(): void;
}

/** Null when another copy runs; it has been asked to show itself then. The profile folder exists. */
export async function claimProfile(profile: string): Promise<RunningCopy | null> {
  const address = addressOf(profile);
  if (await knock(address)) return null;
  // Whatever still lies there was left by a copy that didn't end by itself.
  if (process.platform !== 'win32') rmSync(address, { force: true });
  let handler = () => {};
  const server = createServer((socket) => {
    socket.on('error', () => {});
    socket.end();
    handler();
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(address, resolve);
  });
  return {
    onSecondStart(wanted) {
      handler = wanted;
    },
    end: () => server.close(),
  };
}

/** No system takes a longer path for a socket, and a longer one would be cut without a word. */
const LONGEST_ADDRESS = 103;

function addressOf(profile: string): string {
  const name = `orvu-${createHash('sha256').update(profile).digest('hex').slice(0, 16)}`;
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`;
  const address = join(profile, 'running');
  return Buffer.byteLength(address) <= LONGEST_ADDRESS ? address : join(tmpdir(), name);
}

function knock(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address);
    socket.on('connect', () => {
      socket.end();
      resolve(true);
    });
    socket.on('error', () => resolve(false));
  });
}

/** The application keeps the viewer's logins itself; the browser must not ask over the picture whether it should. */
const PREFERENCES = {
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
};

/** Where the browser keeps which pages have storage that it never cleans up by itself, and how it writes "allowed". */
const LASTING_STORAGE = ['profile', 'content_settings', 'exceptions', 'durable_storage'];
const PAGE_PATTERN = `${BROWSER_ORIGIN}:80,*`;
const ALLOWED = { setting: 1 };

/** Makes the folder ready for a browser: with our preferences, and not locked without need. */
export function prepareBrowserProfile(profile: string): void {
  const file = join(profile, 'Default', 'Preferences');
  const preferences = readPreferences(file);
  let pages = preferences;
  for (const name of LASTING_STORAGE) {
    pages[name] ??= {};
    pages = pages[name] as Preferences;
  }
  if (!(PAGE_PATTERN in pages)) {
    pages[PAGE_PATTERN] = ALLOWED;
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(`${file}.new`, JSON.stringify(preferences));
    renameSync(`${file}.new`, file); // a start that breaks off here leaves the earlier ones
  }
  if (process.platform !== 'win32') releaseProfile(profile);
}

type Preferences = Record<string, unknown>;

/** Ours when the profile is new, or when the browser itself couldn't read what it has. */
function readPreferences(file: string): Preferences {
  try {
    return JSON.parse(readFileSync(file, 'utf8')) as Preferences;
  } catch {
    return structuredClone(PREFERENCES);
  }
}

/**
 * A browser that crashed leaves its profile locked in the name of the machine, and respects that lock for ever once
 * the machine has another name. No copy of ours runs here, so the lock goes, unless another machine has set it.
 */
function releaseProfile(profile: string): void {
  const lock = join(profile, 'SingletonLock');
  const note = join(profile, 'machine');
  const machine = textOf(() => readFileSync('/etc/machine-id', 'utf8'));
  const owner = textOf(() => readlinkSync(lock)).replace(/-\d+$/, '');
  if (owner !== '' && owner !== hostname()) {
    if (existsSync(note) && textOf(() => readFileSync(note, 'utf8')) !== machine) {
      throw new Error(`its profile is in use on ${owner}. If it isn't, delete ${lock} and start again.`);
    }
    rmSync(lock);
  }
  writeFileSync(note, machine);
}

function textOf(read: () => string): string {
  try {
    return read();
  } catch {
    return '';
  }
}
