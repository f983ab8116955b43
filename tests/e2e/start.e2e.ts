/*
 * Opens the application with nothing stored and expects a visible view without errors.
 */
import { expect, test } from 'vitest';
import { openApp } from './app.ts';

test('an empty profile opens without an error', async () => {
  const app = await openApp();
  await app.waitFor('a view', () => document.querySelector('.view:not(.hidden)'));
  expect(app.errors()).toEqual([]);
});
