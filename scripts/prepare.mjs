/**
 * Makes a fresh machine ready: installs the packages that are missing or outdated and, asked for
 * `chromium`, the browser that the tests drive. Runs before anything is installed, so on plain Node.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { findChromium } from './chromium.mjs';

const INSTALLED = 'node_modules/.package-lock.json';

/** @param {string} command @param {string[]} args */
const run = (command, ...args) => execFileSync(command, args, { stdio: 'inherit' });

/** @typedef {{ packages: Record<string, { version: string, optional?: boolean }> }} Lock */

/** @param {string} path */
const packagesIn = (path) => /** @type {Lock} */ (JSON.parse(readFileSync(path, 'utf8'))).packages;

function packagesAreInstalled() {
  if (!existsSync(INSTALLED)) return false;
  const installed = packagesIn(INSTALLED);
  return Object.entries(packagesIn('package-lock.json')).every(
    ([path, { version, optional }]) =>
      path === '' || optional || installed[path]?.version === version,
  );
}

function installChromium() {
  if (process.getuid?.() !== 0 || !existsSync('/usr/bin/apt-get')) {
    console.error(
      'The tests need Chromium. Install it (Debian: sudo apt install chromium), or name one in the variable CHROMIUM.',
    );
    process.exit(1);
  }
  console.log('Installing Chromium');
  process.env.DEBIAN_FRONTEND = 'noninteractive';
  run('apt-get', 'update', '-qq');
  const packages = ['chromium-headless-shell', 'fonts-liberation'];
  run('apt-get', 'install', '-qq', '--no-install-recommends', ...packages);
}

if (!packagesAreInstalled()) {
  console.log('Installing packages');
  run('npm', 'ci', '--no-audit', '--no-fund');
}
if (process.argv.includes('chromium') && !findChromium()) installChromium();
