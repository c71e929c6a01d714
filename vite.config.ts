import { defineConfig } from 'vite';
import { serviceWorker } from './scripts/service-worker.ts';

export default defineConfig({
  // Relative, so that an operator can serve the client from any folder.
  base: './',
  build: { modulePreload: { polyfill: false } },
  plugins: [serviceWorker()],
});
