/** Adds the service worker to the build, with the list of the files that it keeps. */
import { createHash } from 'node:crypto';
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join, relative } from 'node:path';
import { build, type Plugin, type Rolldown } from 'vite';

const SOURCE = 'src/worker/worker.ts';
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

      const code = await compile();
      const hash = createHash('sha256').update(code);
      for (const path of paths) hash.update(await readFile(join(folder, path)));
      const precache = {
        version: hash.digest('hex').slice(0, 12),
        // Under its folder's address: some servers redirect index.html there, and a redirect can't start the app.
        files: paths.map((path) => (path === 'index.html' ? './' : path)),
      };
      const script = `const PRECACHE = ${JSON.stringify(precache)};\n${code}`;
      await writeFile(join(folder, 'sw.js'), script);
    },
  };
}

/** As one script: not every browser takes modules here. */
async function compile(): Promise<string> {
  const built = await build({
    configFile: false,
    logLevel: 'warn',
    build: { write: false, rolldownOptions: { input: SOURCE, output: { format: 'iife' } } },
  });
  return (built as Rolldown.RolldownOutput).output[0].code;
}
