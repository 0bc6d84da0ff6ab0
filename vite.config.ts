import { fileURLToPath } from 'node:url';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { readBuildDefines } from './scripts/build-values.mjs';

const folder = (path: string) => fileURLToPath(new URL(path, import.meta.url));

// The page is loaded from its file, so every address in it is relative.
export default defineConfig({
  root: folder('./src/frontend'),
  base: './',
  plugins: [react()],
  define: readBuildDefines().pageDefines,
  build: {
    outDir: folder('./dist/renderer/main_window'),
    emptyOutDir: true,
    target: 'chrome120',
    sourcemap: true,
    // the content policy allows no data: scripts, and small images are better cached as files
    assetsInlineLimit: 0,
  },
});
