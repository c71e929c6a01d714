/** Adds the service worker to the build, with the list of the files that it keeps. */
import { createHash } from 'node:crypto';
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join, relative } from 'node:path';
import { build, type Plugin, type Rolldown } from 'vite';

const SOURCE = 'src/worker/worker.ts';
/** The page has no digest, since some hosts add to it. It is recognized by the files that it names. */
const PAGE = 'index.html';
const NOT_KEPT = [PAGE, 'config.sample.json', 'sw.js'];
/** Only for whoever asks for them. */
const LICENSES = 'licenses/';

export function serviceWorker(): Plugin {
  return {
    name: 'service-worker',
    apply: 'build',
    async writeBundle({ dir }) {
      await writeWorker(dir!, await compile());
    },
  };
}

/** Writes the worker for the files that are in the folder now. */
export async function writeWorker(folder: string, code: string): Promise<void> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const paths = entries
    .filter((entry) => entry.isFile())
    .map((entry) => relative(folder, join(entry.parentPath, entry.name)))
    .filter((path) => !NOT_KEPT.includes(path) && !path.startsWith(LICENSES))
    .sort();
  const files: Record<string, string> = {};
  for (const path of paths) files[path] = digest(await readFile(join(folder, path)));

  const page = await readFile(join(folder, PAGE), 'utf8');
  const version = digest(code + page + JSON.stringify(files), 'hex').slice(0, 12);
  const precache = { version, files, named: page.match(/assets\/[\w.-]+/g) };
  await writeFile(join(folder, 'sw.js'), `const PRECACHE = ${JSON.stringify(precache)};\n${code}`);
}

function digest(content: string | Uint8Array, encoding: 'base64' | 'hex' = 'base64'): string {
  return createHash('sha256').update(content).digest(encoding);
}

/** One script, since not every browser supports modules in a service worker. */
async function compile(): Promise<string> {
  const built = await build({
    configFile: false,
    logLevel: 'warn',
    build: { write: false, rolldownOptions: { input: SOURCE, output: { format: 'iife' } } },
  });
  return (built as Rolldown.RolldownOutput).output[0].code;
}
