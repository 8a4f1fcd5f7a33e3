import { defineConfig } from 'vite';

// The page. `tools/build.js` builds the host beside it, into the same folder.
export default defineConfig({
  base: './',
  publicDir: 'assets',
  build: {
    outDir: 'dist',
    emptyOutDir: true,
    target: 'chrome130',
    assetsDir: 'page',
    assetsInlineLimit: 0,
    chunkSizeWarningLimit: 4000,
    modulePreload: { polyfill: false },
  },
});
