/*
 * Runs the claim on a profile and its preparation for a browser against real folders, sockets and
 * links. Each test takes its folder from `newFolder`, which removes it when the test finishes, so
 * no files pass from one test to the next. First and second copy are two calls of `claimProfile`
 * in one process.
 */
import { lstatSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { claimProfile, prepareBrowserProfile } from './profile.ts';

function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'orvu-copy-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  return folder;
}

test.each([
  ['short', ''],
  ['long', 'x'.repeat(100)], // no socket has such a long path
])(
  'a second copy with a %s path raises the first, and a copy that crashed blocks nobody',
  async (_, name) => {
    // The 100 characters and `/running` alone make 108 bytes, over the limit of 103, so outside
    // Windows the socket moves to the temporary folder under a hashed name.
    const profile = join(newFolder(), name);
    mkdirSync(profile, { recursive: true });
    writeFileSync(join(profile, 'running'), ''); // what a crash may leave behind

    const first = await claimProfile(profile);
    const raise = vi.fn();
    first?.onSecondStart(raise);
    expect(await claimProfile(profile)).toBeNull();
    // The second claim resolves once it has connected, which may be before the first copy's server
    // has run its handler.
    await vi.waitFor(() => expect(raise).toHaveBeenCalledOnce());

    first?.end();
    const next = await claimProfile(profile);
    expect(next).not.toBeNull();
    next?.end();
  },
);

test.skipIf(process.platform === 'win32')(
  'a lock goes that a crash left under the former name of the machine',
  () => {
    const profile = newFolder();
    const lock = join(profile, 'SingletonLock');
    const isLocked = () => lstatSync(lock, { throwIfNoEntry: false }) !== undefined;

    // The number is cut off, which leaves `former-name` as owner. No `machine` note exists yet, so
    // the lock goes and the note is written.
    symlinkSync('former-name-123', lock);
    prepareBrowserProfile(profile);
    expect(isLocked()).toBe(false);

    symlinkSync('another-machine-123', lock);
    writeFileSync(join(profile, 'machine'), 'another');
    expect(() => prepareBrowserProfile(profile)).toThrow('in use on another-machine');
    expect(isLocked()).toBe(true);
  },
);

test('a profile of an earlier version gets lasting storage, and keeps what its browser has stored', () => {
  const profile = newFolder();
  const file = join(profile, 'Default', 'Preferences');
  mkdirSync(join(profile, 'Default'));
  writeFileSync(file, '{"profile":{"name":"Person 1"}}');
  prepareBrowserProfile(profile);
  const preferences = JSON.parse(readFileSync(file, 'utf8'));
  expect(preferences).toMatchObject({ profile: { name: 'Person 1' } });
  expect(preferences.profile.content_settings.exceptions.durable_storage).toEqual({
    'http://orvu.localhost:80,*': { setting: 1 },
  });
});
