// Runs a TypeScript file of this project in Node: node scripts/run.mjs scripts/provider.ts [arguments]
import { spawnSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { resolve } from 'node:path';

const { npm_execpath: npm } = process.env;

/** What a package-lock lists: by folder, the version. Nothing when there is none. */
function packagesOf(lockFile) {
  try {
    return JSON.parse(readFileSync(lockFile, 'utf8')).packages;
  } catch {
    return {};
  }
}

/** False after a pull that brought another package. Optional ones may not exist for this machine. */
function isInstalled() {
  const installed = packagesOf('node_modules/.package-lock.json');
  return Object.entries(packagesOf('package-lock.json')).every(
    ([path, { version, optional }]) => path === '' || optional || installed[path]?.version === version,
  );
}

if (!isInstalled()) {
  console.log('Installing packages …');
  const { status } = npm
    ? spawnSync(process.execPath, [npm, 'install', '--no-audit', '--no-fund'], { stdio: 'inherit' })
    : { status: 1 };
  if (status !== 0) {
    console.error('Packages are missing. Run "npm install", then try again.');
    process.exit(1);
  }
}

const { runnerImport } = await import('vite');
const [file, ...args] = process.argv.slice(2);
process.argv.splice(1, process.argv.length, resolve(file), ...args);
await runnerImport(resolve(file), { configFile: false, logLevel: 'error' });
