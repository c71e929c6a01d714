import { defineConfig, type Plugin } from 'vite';
import { serviceWorker } from './scripts/service-worker.ts';

const [weekday, month, day, year] = new Date().toDateString().split(' ');

/** The page asks for the client as the classic script that it is. */
const classicScript = (): Plugin => ({
  name: 'classic-script',
  apply: 'build',
  transformIndexHtml: {
    order: 'post',
    handler: (page) => page.replace('type="module" crossorigin', 'defer'),
  },
});

export default defineConfig({
  // Relative, so that an operator can serve the client from any folder.
  base: './',
  define: {
    'import.meta.env.BUILD_DATE': JSON.stringify(`${weekday} ${day}, ${month} ${year}`),
  },
  build: {
    modulePreload: false,
    license: { fileName: 'licenses/packages.md' },
    cssCodeSplit: false,
    chunkSizeWarningLimit: 1000,
    // One classic script: browsers keep it compiled for the next start, which they don't do with modules.
    rolldownOptions: {
      output: { format: 'iife', codeSplitting: false },
      checks: { emptyImportMeta: false },
    },
  },
  experimental: {
    renderBuiltUrl: (path, { hostType }) =>
      hostType === 'js'
        ? { runtime: `new URL(${JSON.stringify(path)}, document.baseURI).href` }
        : { relative: true },
  },
  plugins: [classicScript(), serviceWorker()],
});
