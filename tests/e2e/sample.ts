/** One sample provider for a test, closed with it. */

import { onTestFinished } from 'vitest';
import { type Provider, type ProviderOptions, startProvider } from '../provider/provider.ts';

export async function sampleProvider(options?: ProviderOptions): Promise<Provider> {
  const provider = await startProvider(options);
  onTestFinished(() => provider.close());
  return provider;
}
