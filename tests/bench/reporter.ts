/** Prints what benchmarks say about themselves, and little else. */

import type { Reporter, TestCase } from 'vitest/node';

export default class BenchReporter implements Reporter {
  private readonly lines = new Map<string | undefined, string[]>();

  onUserConsoleLog({ content, taskId }: { content: string; taskId?: string }): void {
    const report = content.split('\n').filter((line) => line.startsWith('  ')); // the rest is the application's log
    this.lines.set(taskId, [...(this.lines.get(taskId) ?? []), ...report]);
  }

  onTestCaseResult(test: TestCase): void {
    console.log(`\n${test.fullName}`);
    for (const line of this.lines.get(test.id) ?? []) console.log(line);
    for (const { message } of test.result().errors ?? []) console.log(`  FAILED: ${message}`);
  }
}
