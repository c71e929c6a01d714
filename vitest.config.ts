import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { findChromium } from './scripts/chromium.mjs';

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'node',
          include: ['{src,standin,scripts}/**/*.test.ts'],
          // A thread starts in a fraction of the time that a process takes.
          pool: 'threads',
        },
      },
      {
        // Named here because a package found while a test runs would reload its page.
        optimizeDeps: {
          include: [
            'barcode-detector/ponyfill',
            'idb',
            'lit-html',
            'lit-html/async-directive.js',
            'lit-html/directive.js',
            'lit-html/directives/*.js',
            'qrcode',
          ],
        },
        test: {
          name: 'browser',
          include: ['src/**/*.browser.ts'],
          setupFiles: 'scripts/patience.ts',
          // A busy machine is slow, not broken.
          testTimeout: 120_000,
          expect: { poll: { timeout: 30_000 } },
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: findChromium() } }),
            instances: [{ browser: 'chromium', viewport: { width: 390, height: 844 } }],
          },
        },
      },
    ],
  },
});
