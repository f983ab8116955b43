/** `npm test`: everything that has to hold, from lint to the built application in a real browser. */

import { spawn } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { provideBrowser, ROOT } from './prepare.ts';

/** The tools' own programs: the links to them would need a shell on Windows. */
const TOOLS = {
  biome: '@biomejs/biome/bin/biome',
  tsc: 'typescript/bin/tsc',
  vite: 'vite/bin/vite.js',
  vitest: 'vitest/vitest.mjs',
};
const reports = mkdtempSync(join(tmpdir(), 'orvu-tests-'));

interface Outcome {
  passed: number;
  failed: number;
}

/** Runs one tool. It prints only when it fails, unless told to show everything. */
function run(name: keyof typeof TOOLS, args: string[], show = false): Promise<boolean> {
  const startedAt = Date.now();
  return new Promise((resolve) => {
    const child = spawn(process.execPath, [join(ROOT, 'node_modules', TOOLS[name]), ...args], {
      cwd: ROOT,
      stdio: ['ignore', show ? 'inherit' : 'pipe', show ? 'inherit' : 'pipe'],
    });
    const output: Buffer[] = [];
    child.stdout?.on('data', (chunk: Buffer) => output.push(chunk));
    child.stderr?.on('data', (chunk: Buffer) => output.push(chunk));
    child.on('close', (code) => {
      const seconds = ((Date.now() - startedAt) / 1000).toFixed(1);
      if (!show) console.log(`${code === 0 ? 'ok    ' : 'FAILED'} ${name} ${args.join(' ')} (${seconds} s)`);
      if (code !== 0) process.stdout.write(Buffer.concat(output));
      resolve(code === 0);
    });
  });
}

async function runTests(...projects: string[]): Promise<Outcome> {
  const report = join(reports, `${projects.join('-')}.json`);
  const ok = await run(
    'vitest',
    [
      'run',
      ...projects.flatMap((project) => ['--project', project]),
      ...['--reporter=default', '--reporter=json', `--outputFile.json=${report}`],
    ],
    true,
  );
  try {
    const { numPassedTests: passed, numFailedTests } = JSON.parse(readFileSync(report, 'utf8')) as {
      numPassedTests: number;
      numFailedTests: number;
    };
    // A file that can't even be loaded fails the run without a failed test in it.
    return { passed, failed: Math.max(numFailedTests, ok ? 0 : 1) };
  } catch {
    return { passed: 0, failed: 1 };
  }
}

async function runAll(): Promise<Outcome> {
  const checks = await Promise.all([
    run('biome', ['check', '--error-on-warnings', '.']),
    ...['tsconfig.json', 'tsconfig.worker.json', 'tsconfig.node.json'].map((config) =>
      run('tsc', ['-p', config]),
    ),
    // One after the other: two builds at once refuse each other.
    run('vite', ['build']).then((ok) => ok && run('vite', ['build', '--config', 'vite.desktop.config.ts'])),
  ]);
  const outcomes = [
    { passed: checks.filter((ok) => ok).length, failed: checks.filter((ok) => !ok).length },
    await runTests('browser', 'node'),
    await runTests('e2e'),
  ];
  return {
    passed: outcomes.reduce((sum, { passed }) => sum + passed, 0),
    failed: outcomes.reduce((sum, { failed }) => sum + failed, 0),
  };
}

if (provideBrowser()) {
  const { passed, failed } = await runAll();
  rmSync(reports, { recursive: true });
  console.log(`\n${passed} passed, ${failed} failed`);
  process.exitCode = failed === 0 ? 0 : 1;
} else {
  console.error('The tests need a browser: install Chromium (or Chrome, or Edge) and start them again.');
  process.exitCode = 1;
}
