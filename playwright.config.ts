import { defineConfig, devices } from '@playwright/test';
import { CAMERA, findChromium } from './scripts/chromium.mjs';

/** Journeys run against the build in dist/; `npm test` makes a fresh one first. */
export default defineConfig({
  testDir: 'e2e',
  outputDir: 'test-results/journeys',
  reporter: [['list'], ['json', { outputFile: 'test-results/journeys.json' }]],
  fullyParallel: true,
  workers: '75%',
  // A busy machine is slow, not broken.
  timeout: 240_000,
  expect: { timeout: 60_000 },
  forbidOnly: !!process.env['CI'],
  use: {
    ...devices['Pixel 7'],
    launchOptions: { executablePath: findChromium(), args: CAMERA },
  },
});
