import { readdirSync, readFileSync } from 'node:fs';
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

interface LockedPackage {
  version?: string;
  dev?: boolean;
  optional?: boolean;
  devOptional?: boolean;
}

/** Writes the licences of every package that comes with the page into licences.txt, each in its own words. */
function licences(): Plugin {
  const read = (path: string) => readFileSync(new URL(path, import.meta.url), 'utf8').trim();
  /** A package without a licence file names its licence at the top of its code. */
  const openingWords = (path: string): string => {
    const { main } = JSON.parse(read(`${path}/package.json`)) as { main: string };
    const comment = /^(?:\/\/.*\n)+/.exec(read(`${path}/${main}`))?.[0] ?? '';
    return /licen[cs]e/i.test(comment) ? comment.replaceAll(/^\/\/-*/gm, '').trim() : '';
  };
  return {
    name: 'licences',
    apply: 'build',
    generateBundle() {
      const { packages } = JSON.parse(read('package-lock.json')) as {
        packages: Record<string, LockedPackage>;
      };
      const shipped = Object.entries(packages).filter(
        ([path, { dev, optional, devOptional }]) => path && !dev && !optional && !devOptional,
      );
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
  worker: { format: 'es' },
  build: {
    outDir: 'dist/app',
    emptyOutDir: true,
    target: 'chrome120',
    chunkSizeWarningLimit: 2000,
    rolldownOptions: { input: ['index.html', 'desktop/window.html'] },
  },
});
