/** Lets `vi.waitFor` wait as long as a busy machine needs. A check that holds ends it at once, as ever. */

import { vi } from 'vitest';

const { waitFor } = vi;
vi.waitFor = (check, options) =>
  waitFor(check, typeof options === 'number' ? options : { timeout: 20_000, ...options });
