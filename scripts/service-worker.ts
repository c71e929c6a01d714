/** Adds the service worker to the build, with the list of the files that it keeps. */
import { createHash } from 'node:crypto';
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join, relative } from 'node:path';
import { transformWithOxc, type Plugin } from 'vite';

/** Each stands in a block of its own, as it would in a module. */
const SOURCES = ['src/worker/worker.ts', 'src/worker/notifications.ts'];
const NOT_KEPT = ['config.json', 'sw.js'];

export function serviceWorker(): Plugin {
  return {
    name: 'service-worker',
    apply: 'build',
    async writeBundle({ dir }) {
      const folder = dir!;
      const entries = await readdir(folder, { recursive: true, withFileTypes: true });
      const paths = entries
        .filter((entry) => entry.isFile())
        .map((entry) => relative(folder, join(entry.parentPath, entry.name)))
        .filter((path) => !NOT_KEPT.includes(path))
        .sort();

      const hash = createHash('sha256');
      for (const path of [...SOURCES, ...paths.map((path) => join(folder, path))]) {
        hash.update(await readFile(path));
      }
      const precache = {
        version: hash.digest('hex').slice(0, 12),
        // Under its folder's address: some servers redirect index.html there, and a redirect can't start the app.
        files: paths.map((path) => (path === 'index.html' ? './' : path)),
      };
      const scripts = await Promise.all(
        SOURCES.map(async (path) => transformWithOxc(await readFile(path, 'utf8'), path)),
      );
      await writeFile(
        join(folder, 'sw.js'),
        [
          `const PRECACHE = ${JSON.stringify(precache)};`,
          ...scripts.map(({ code }) => `{\n${code}}`),
        ].join('\n'),
      );
    },
  };
}
