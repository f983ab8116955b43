// Runs a TypeScript file of this project in Node: node scripts/run.mjs scripts/provider.ts [arguments]
import { resolve } from 'node:path';
import { runnerImport } from 'vite';

const [file, ...args] = process.argv.slice(2);
process.argv.splice(1, process.argv.length, resolve(file), ...args);
await runnerImport(resolve(file), { configFile: false, logLevel: 'error' });
