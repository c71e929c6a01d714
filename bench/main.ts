/**
 * `npm run bench`: measures the built client in Chromium and prints each figure with its ratio to a
 * bare baseline of the same run. `npm run bench store` measures only what carries that name.
 *
 * A file here adds its figures by itself. `x.bench.ts` drives the browser: it exports a `Bench`.
 * `x.page.ts` runs inside an empty page, with the client's modules: it exports `() => Promise<Figure[]>`.
 */
import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, devices, type BrowserContext } from '@playwright/test';
import { build, type Rollup } from 'vite';
import { findChromium } from '../scripts/chromium.mjs';
import { createOrganization } from '../standin/organization.ts';
import { builtClient, openSite } from '../standin/web.ts';
import type { Figure } from './figure.ts';

/** Where a bench measures: a phone's browser that keeps its data on the disk, and the client's address. */
interface Stage {
  readonly context: BrowserContext;
  readonly address: string;
}
export type Bench = (stage: Stage) => Promise<Figure[]>;

const wanted = process.argv[2] ?? '';
const files = (await readdir(import.meta.dirname))
  .filter((file) => /\.(bench|page)\.ts$/.test(file) && file.includes(wanted))
  .sort();

const figures: Figure[] = [];
for (const file of files) {
  console.log(`Measuring ${file}`);
  figures.push(...(await measure(join(import.meta.dirname, file))));
}
print(figures);

async function measure(path: string): Promise<Figure[]> {
  const profile = await mkdtemp(join(tmpdir(), 'bench-'));
  const site = await openSite(createOrganization(), builtClient('dist'));
  const context = await chromium.launchPersistentContext(profile, {
    ...devices['Pixel 7'],
    executablePath: findChromium(),
  });
  try {
    const stage = { context, address: site.address };
    if (path.endsWith('.page.ts')) return await runInPage(stage, path);
    const { bench } = (await import(path)) as { bench: Bench };
    return await bench(stage);
  } finally {
    await context.close();
    site.close();
    await rm(profile, { recursive: true, force: true });
  }
}

async function runInPage({ context, address }: Stage, path: string): Promise<Figure[]> {
  const built = (await build({
    configFile: false,
    logLevel: 'warn',
    build: { write: false, lib: { entry: path, formats: ['es'] } },
  })) as Rollup.RollupOutput[];
  const page = await context.newPage();
  const empty = `${address}/empty.html`;
  await page.route(empty, (route) => route.fulfill({ body: '', contentType: 'text/html' }));
  await page.goto(empty);
  return page.evaluate(async (code) => {
    const url = URL.createObjectURL(new Blob([code], { type: 'text/javascript' }));
    const { bench } = (await import(url)) as { bench: () => Promise<Figure[]> };
    return bench();
  }, built[0]!.output[0].code);
}

function print(rows: readonly Figure[]): void {
  const cells = rows.map(({ name, unit, value, baseline }) => [
    name,
    `${value.toFixed(1)} ${unit}`,
    `${baseline.toFixed(1)} ${unit}`,
    (value / baseline).toFixed(2),
  ]);
  const table = [['figure', 'client', 'baseline', 'ratio'], ...cells];
  const widths = table[0]!.map((_, column) => Math.max(...table.map((row) => row[column]!.length)));
  console.log();
  for (const row of table) {
    const padded = row.map((cell, column) =>
      column === 0 ? cell.padEnd(widths[column]!) : cell.padStart(widths[column]!),
    );
    console.log(padded.join('   '));
  }
}
