import { defineConfig } from 'vite';

/** Builds the programs that open the window; the page itself is built by vite.config.ts. */
export default defineConfig({
  publicDir: false,
  envPrefix: 'ORVU_',
  build: {
    outDir: 'dist',
    emptyOutDir: false, // the page lies in it
    target: 'node20',
    ssr: true,
    minify: false,
    rolldownOptions: {
      // The last two answer for `npm start` whether a window can open at all.
      input: ['main', 'electron-main', 'find-browser', 'electron-window'].map((name) => `desktop/${name}.ts`),
      external: ['electron'],
      checks: { bundlerTimings: false },
      output: { entryFileNames: '[name].js', chunkFileNames: 'shared/[name].js' },
    },
  },
});
