/*
 * Claims the same folder several times in one process, to show that a running copy blocks the next
 * one and a leftover file doesn't.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { claimProfile } from './single-copy.ts';

test('a second copy raises the first, and a copy that crashed blocks nobody', async () => {
  const profile = mkdtempSync(join(tmpdir(), 'orvu-copy-'));
  onTestFinished(() => rmSync(profile, { recursive: true }));
  writeFileSync(join(profile, 'running'), ''); // what a crash may leave behind

  const first = await claimProfile(profile);
  const raise = vi.fn();
  first?.onSecondStart(raise);
  expect(await claimProfile(profile)).toBeNull();
  // Connecting is enough for the second claim to resolve, so the first copy's handler may still be
  // due here.
  await vi.waitFor(() => expect(raise).toHaveBeenCalledOnce());

  first?.end();
  const next = await claimProfile(profile);
  expect(next).not.toBeNull();
  next?.end();
});
