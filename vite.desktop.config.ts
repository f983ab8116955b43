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
      input: ['desktop/main.ts', 'desktop/electron-main.ts'],
      external: ['electron'],
      output: { entryFileNames: '[name].js', chunkFileNames: 'shared/[name].js' },
    },
  },
});
