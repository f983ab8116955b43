/** Reads the engine's stack traces into the frames of a crash report. */

import { scrubReportText } from '../log/redaction';

export interface StackFrame {
  readonly function: string;
  readonly filename: string;
  readonly lineno: number;
  readonly colno: number;
  /** The file is one of the application's own scripts. */
  readonly in_app: boolean;
}

/**
 * The outermost call first. Files in the application's script folder (an address ending in "/") are named
 * from that folder on, so that a report is the same on every machine.
 */
export function stackFrames(stack: string, scriptFolder: string): StackFrame[] {
  const frames: StackFrame[] = [];
  for (const line of stack.split('\n')) {
    const [, name = '?', file, lineno, colno] =
      /^\s*at (?:(.+?) \()?(.+):(\d+):(\d+)\)?\s*$/.exec(line) ?? [];
    if (file === undefined) continue;
    const address = scrubReportText(file);
    const own = address.startsWith(scriptFolder);
    frames.push({
      function: name,
      filename: own ? `app://${pathFromFolder(address, scriptFolder)}` : address,
      lineno: Number(lineno),
      colno: Number(colno),
      in_app: own,
    });
  }
  return frames.reverse();
}

function pathFromFolder(address: string, folder: string): string {
  return address.slice(folder.lastIndexOf('/', folder.length - 2)).replace(/[?#].*$/, '');
}
