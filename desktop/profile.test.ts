import { lstatSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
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
    const profile = join(newFolder(), name);
    mkdirSync(profile, { recursive: true });
    writeFileSync(join(profile, 'running'), ''); // what a crash may leave behind

    const first = await claimProfile(profile);
    const raise = vi.fn();
    first?.onSecondStart(raise);
    expect(await claimProfile(profile)).toBeNull();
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

    symlinkSync('former-name-123', lock);
    prepareBrowserProfile(profile);
    expect(isLocked()).toBe(false);

    symlinkSync('another-machine-123', lock);
    writeFileSync(join(profile, 'machine'), 'another');
    expect(() => prepareBrowserProfile(profile)).toThrow('in use on another-machine');
    expect(isLocked()).toBe(true);
  },
);
