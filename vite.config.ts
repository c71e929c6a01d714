import { defineConfig } from 'vite';
import { serviceWorker } from './scripts/service-worker.ts';

const [weekday, month, day, year] = new Date().toDateString().split(' ');

export default defineConfig({
  // Relative, so that an operator can serve the client from any folder.
  base: './',
  define: {
    'import.meta.env.BUILD_DATE': JSON.stringify(`${weekday} ${day}, ${month} ${year}`),
  },
  build: {
    modulePreload: { polyfill: false },
    rolldownOptions: {
      output: {
        codeSplitting: {
          groups: [
            // One file for all that every start needs, and one for what several pages share. The entry
            // stands alone: it awaits pages, which import the rest of the start.
            { name: 'start', tags: ['$initial'], test: /\/src\/(?!main\.ts)/ },
            { name: 'shared', minShareCount: 2 },
          ],
        },
      },
    },
  },
  plugins: [serviceWorker()],
});
