/** Reports errors that nobody caught to the address that the build names. */

import { ENDPOINTS } from '../../config/endpoints';
import { StorageService } from '../storage/storage-service';
import { ErrorReporter, parseReportAddress } from './error-reporter';

const reporter = new ErrorReporter(
  parseReportAddress(ENDPOINTS.reportUrl),
  () => StorageService.getUsageStats(),
  sendReport,
);

/** Sends each failure once, and only a few in a run. Nobody waits for the outcome. */
export function reportError(type: string, message: string, stack: string): void {
  reporter.report(type, message, stack);
}

export function installErrorReporting(): void {
  window.addEventListener('error', ({ error, message, filename, lineno, colno }) => {
    const { name, stack } = error instanceof Error ? error : { name: '', stack: '' };
    reportError(name || 'Error', message || String(error), stack || `at ? (${filename}:${lineno}:${colno})`);
  });
  window.addEventListener('unhandledrejection', ({ reason }) => {
    if (reason instanceof Error) reportError(reason.name || 'Error', reason.message, reason.stack ?? '');
    else reportError('UnhandledRejection', String(reason), '');
  });
}

function sendReport(url: string, body: string): void {
  void fetch(url, { method: 'POST', headers: { 'Content-Type': 'text/plain' }, body }).catch(() => {});
}
