import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { defineConfig, type Plugin, transformWithOxc } from 'vite';

/** Puts the appearance script into the head as inline text, so that it runs before the first paint. */
function inlineBootScript(): Plugin {
  return {
    name: 'inline-boot-script',
    transformIndexHtml: {
      order: 'pre',
      async handler(html) {
        const source = readFileSync(new URL('src/boot-appearance.ts', import.meta.url), 'utf8');
        const { code } = await transformWithOxc(source, 'boot-appearance.ts');
        return html.replace('<!-- boot-appearance -->', () => `<script>${code}</script>`);
      },
    },
  };
}

/**
 * What the subtitle renderer brings along and nobody needs here: a polyfill for older browsers, under a licence that
 * the application can't take on, and fonts from the network.
 */
export const LEFT_OUT = {
  'rvfc-polyfill': 'data:text/javascript,',
  'lfa-ponyfill': 'data:text/javascript,export const queryRemoteFonts = undefined',
};

interface LockedPackage {
  version?: string;
  dev?: boolean;
  optional?: boolean;
  devOptional?: boolean;
}

/** Writes the licences of every package that comes with the page into licences.txt, each in its own words. */
function licences(): Plugin {
  const read = (path: string) => readFileSync(new URL(path, import.meta.url), 'utf8').trim();
  /** A package without a licence file names its licence at the top of its code, or only in its description. */
  const openingWords = (path: string): string => {
    const about = JSON.parse(read(`${path}/package.json`)) as { main?: string; license?: string };
    const comment = about.main && /^(?:\/\/.*\n)+/.exec(read(`${path}/${about.main}`))?.[0];
    if (comment && /licen[cs]e/i.test(comment)) return comment.replaceAll(/^\/\/-*/gm, '').trim();
    return about.license ? `Licence: ${about.license}` : '';
  };
  const { packages } = JSON.parse(read('package-lock.json')) as { packages: Record<string, LockedPackage> };
  const shipped = Object.entries(packages).filter(
    ([path, { dev, optional, devOptional }]) =>
      path && !(path.replace('node_modules/', '') in LEFT_OUT) && !dev && !optional && !devOptional,
  );
  return {
    name: 'licences',
    apply: 'build',
    configResolved({ logger }) {
      const missing = shipped.find(([path]) => !existsSync(new URL(path, import.meta.url)));
      if (!missing) return;
      logger.error(
        `The package ${missing[0].replace(/^.*node_modules\//, '')} is missing. Run "npm install" first.`,
      );
      process.exit(1); // an error would bury the sentence under its stack
    },
    generateBundle() {
      const texts = shipped.map(([path, { version }]) => {
        const files = readdirSync(new URL(path, import.meta.url)).filter((name) =>
          /^(licen[cs]e|notice|copying)/i.test(name),
        );
        const words = files.length > 0 ? files.map((file) => read(`${path}/${file}`)) : [openingWords(path)];
        if (words.includes('')) this.error(`${path} has no licence`);
        const name = path.replace(/^.*node_modules\//, '');
        return [`${name} ${version}`, ...words].join('\n\n');
      });
      this.emitFile({
        type: 'asset',
        fileName: 'licences.txt',
        source: `${texts.join(`\n\n${'-'.repeat(80)}\n\n`)}\n`,
      });
    },
  };
}

export default defineConfig({
  base: './',
  publicDir: 'assets',
  envPrefix: 'ORVU_',
  plugins: [inlineBootScript(), licences()],
  resolve: { alias: LEFT_OUT },
  worker: { format: 'es' },
  build: {
    outDir: 'dist/app',
    emptyOutDir: true,
    target: 'chrome120',
    cssMinify: false, // the tool for it writes some newer rules so that browsers don't read them
    chunkSizeWarningLimit: 2000,
    rolldownOptions: {
      input: ['index.html', 'desktop/window.html'],
      checks: { bundlerTimings: false }, // they would worry whoever starts the application on a slow machine
    },
  },
});
