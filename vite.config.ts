import { readFileSync } from 'node:fs';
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

export default defineConfig({
  base: './',
  publicDir: 'assets',
  envPrefix: 'ORVU_',
  plugins: [inlineBootScript()],
  worker: { format: 'es' },
  build: {
    outDir: 'dist/app',
    emptyOutDir: true,
    target: 'chrome120',
    chunkSizeWarningLimit: 2000,
    rolldownOptions: { input: ['index.html', 'desktop/window.html'] },
  },
});
