/*
 * Builds the page in this folder with React, with relative asset paths and constants from
 * `readBuildDefines`.
 */
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { readBuildDefines } from '../../scripts/build-values.mjs';

export default defineConfig({
  root: import.meta.dirname,
  base: './',
  plugins: [react()],
  define: readBuildDefines().pageDefines,
  build: { chunkSizeWarningLimit: 2000 },
});
