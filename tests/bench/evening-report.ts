/** What an evening of random presses has shown: its faults by what they break, and whether the memory stayed level. */

import { readFileSync } from 'node:fs';
import type { CDPSession, Page } from 'playwright-core';

export type Demand =
  'No error that nobody caught' | 'No focus lost' | 'Everything stored is there' | 'Goes on';

/** In MB, and in pieces. */
export interface Memory {
  heap: number;
  nodes: number;
  listeners: number;
  /** The whole page with its workers and pictures; 0 where the system doesn't say. */
  process: number;
}

/** Between the views that happen to be open, it goes up and down by as much. */
const LEVEL = 1.1;

export class EveningReport {
  private readonly faults = new Map<string, { demand: Demand; count: number }>();
  /** Since the browser was started last, with the minute. */
  private samples: [number, Memory][] = [];

  get faultCount(): number {
    return [...this.faults.values()].reduce((sum, { count }) => sum + count, 0);
  }

  /** How often it was known before. */
  addFault(demand: Demand, what: string): number {
    const { count } = this.faults.get(what) ?? { count: 0 };
    this.faults.set(what, { demand, count: count + 1 });
    return count;
  }

  addMemory(minute: number, memory: Memory): void {
    this.samples.push([minute, memory]);
  }

  forgetMemory(): void {
    this.samples = [];
  }

  /** Each demand with its verdict, but for the memory. */
  table(stored: string): string {
    const demands: Demand[] = [
      'No error that nobody caught',
      'No focus lost',
      'Everything stored is there',
      'Goes on',
    ];
    return demands
      .map((demand) => {
        const own = [...this.faults].filter(([, fault]) => fault.demand === demand);
        const list = own.map(([what, { count }]) => `\n    ${count} × ${what}`).join('');
        const facts = demand === 'Everything stored is there' ? `  (${stored})` : '';
        return `${own.length === 0 ? 'yes' : 'NO '}  ${demand}${facts}${list}`;
      })
      .join('\n');
  }

  /** From a minute on: the middle of the last third against that of the first. */
  memoryRow(levelFrom: number): string {
    const samples = this.samples.filter(([minute]) => minute >= levelFrom);
    const third = Math.floor(samples.length / 3);
    if (third < 3) return `?    Memory level: only ${samples.length} measured in one go`;
    const kinds = ['heap', 'nodes', 'listeners', 'process'] as const;
    const changes = kinds.map((kind) => {
      const values = samples.map(([, memory]) => memory[kind]);
      return [kind, median(values.slice(0, third)), median(values.slice(-third))] as const;
    });
    const isLevel = changes.every(([, first, last]) => last <= first * LEVEL);
    const facts = changes.map(([kind, first, last]) => `${kind} ${round(first)} → ${round(last)}`);
    const [from, to] = [samples[0]![0], samples.at(-1)![0]].map(Math.round);
    return `${isLevel ? 'yes' : 'NO '}  Memory level  (minutes ${from} to ${to}: ${facts.join(', ')})`;
  }
}

/**
 * For the program that drives it, the browser would note every answer in the page's process, and keep up to 200 MB of
 * them, which looks like a leak. That program's own connection is the only way to say that nobody asks for it.
 */
export async function noteNoAnswers(page: Page): Promise<void> {
  // biome-ignore lint/suspicious/noExplicitAny: it has no public type
  const { delegate } = (page as any)._connection.toImpl(page);
  await delegate._mainFrameSession._client.send('Network.disable');
}

/** After everything that nobody holds has gone, and the pictures that the browser keeps for later. */
export async function measureMemory(page: Page): Promise<Memory> {
  const devTools = await page.context().newCDPSession(page);
  await devTools.send('Network.setCacheDisabled', { cacheDisabled: true });
  await devTools.send('Runtime.discardConsoleEntries'); // kept for whoever drives the browser, up to a thousand
  await devTools.send('HeapProfiler.collectGarbage');
  await devTools.send('Performance.enable');
  const { metrics } = await devTools.send('Performance.getMetrics');
  const metric = (wanted: string) => metrics.find(({ name }) => name === wanted)?.value ?? 0;
  // Before the look at the heap, which leaves some 20 MB in the process for a second.
  const process = await largestRenderer(page);
  const heap = (await heldByPage(devTools)) / 1024 / 1024;
  const memory = { heap, nodes: metric('Nodes'), listeners: metric('JSEventListeners'), process };
  await devTools.detach();
  return memory;
}

interface HeapSnapshot {
  snapshot: { meta: { node_fields: string[]; node_types: [string[], ...unknown[]] } };
  nodes: number[];
}

/** Bytes of the page's own values: what the engine compiles and learns of its code grows for hours, up to a bound. */
async function heldByPage(devTools: CDPSession): Promise<number> {
  const chunks: string[] = [];
  devTools.on('HeapProfiler.addHeapSnapshotChunk', ({ chunk }) => chunks.push(chunk));
  await devTools.send('HeapProfiler.takeHeapSnapshot', { reportProgress: false });
  const { snapshot, nodes } = JSON.parse(chunks.join('')) as HeapSnapshot;
  const { node_fields: fields, node_types: types } = snapshot.meta;
  const [type, size] = [fields.indexOf('type'), fields.indexOf('self_size')];
  const own = new Set(['object', 'array', 'string', 'concatenated string', 'closure', 'number']);
  let bytes = 0;
  for (let node = 0; node < nodes.length; node += fields.length) {
    if (own.has(types[0][nodes[node + type]!]!)) bytes += nodes[node + size]!;
  }
  return bytes;
}

async function largestRenderer(page: Page): Promise<number> {
  const session = await page.context().browser()!.newBrowserCDPSession();
  const { processInfo } = await session.send('SystemInfo.getProcessInfo');
  await session.detach();
  const sizes = processInfo.filter(({ type }) => type === 'renderer').map(({ id }) => processSize(id));
  return Math.max(0, ...sizes);
}

function processSize(id: number): number {
  try {
    const status = readFileSync(`/proc/${id}/status`, 'utf8');
    return Number(/^RssAnon:\s+(\d+)/m.exec(status)?.[1] ?? 0) / 1024;
  } catch {
    return 0; // gone by now, or another system
  }
}

function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;
}

export function round(value: number): number {
  return value < 100 ? Math.round(value * 10) / 10 : Math.round(value);
}
