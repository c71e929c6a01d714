import { beforeEach, expect, test } from 'vitest';
import { startRun } from '../sync/engine/run.ts';
import { startClient } from '../testing/client.ts';
import { loadIncidentTemplates } from './load-templates.ts';
import { isTemplateAwaited, templateOf } from './templates.ts';

interface Entry {
  readonly types: readonly number[];
  readonly code: number;
}
let templates: Record<string, Entry>;
let reads: string[];
/** Sent instead of every template. */
let page: string | undefined;

beforeEach(async () => {
  templates = { 1: { types: [101, 102], code: 1 }, 2: { types: [201], code: 1 } };
  reads = [];
  page = undefined;
  await startClient({
    server({ id_issue }) {
      if (!id_issue) {
        const data = Object.entries(templates).map(([templateId, { types, code }]) => ({
          templateId,
          categoryIssueIds: types,
          fcode: code,
        }));
        // Some servers give an empty list no code.
        return { hashcode: data.length > 0 ? JSON.stringify(templates) : '', data };
      }
      reads.push(id_issue);
      const questions = [{ inputId: 7 }];
      return page ?? { data: [{ onStatus: 'New', note: `of ${reads.length}`, questions }] };
    },
  });
});

// A run of this kind makes a single attempt.
const load = () => startRun('record', loadIncidentTemplates);

test('each template is read once by its first type, and found by all of them', async () => {
  // A template without types can't be requested.
  templates[3] = { types: [], code: 1 };
  await load();
  await load();
  expect(reads.toSorted()).toEqual(['101', '201']);
  expect(await templateOf('102')).toEqual(await templateOf('101'));
  expect(await templateOf('102')).toMatchObject({ onStatus: 'New' });
});

test.each([['<html>Maintenance</html>'], ['{"data":[{"onStatus":"New"}]}']])(
  'what the server has dropped goes, and what it can’t give stays as it was: %s',
  async (odd) => {
    await load();
    const before = await templateOf('101');
    delete templates[2];
    templates[1] = { types: [101], code: 2 };
    page = odd;
    await load().catch(() => {});
    expect(await templateOf('101')).toEqual(before);

    page = undefined;
    await load();
    expect(await templateOf('201')).toBeUndefined();
    expect(await templateOf('101')).not.toEqual(before);
  },
);

test('who has none gets in, and an empty list without a code takes none away', async () => {
  const all = templates;
  templates = {};
  await load();
  templates = all;
  await load();
  templates = {};
  await load();
  expect(await templateOf('101')).toBeDefined();
});

test.each([['{"data":[]}'], ['{"data":null}'], ['{"data":[{"onStatus":""}]}']])(
  'a form for which the server has nothing isn’t awaited for ever: %s',
  async (nothing) => {
    page = nothing;
    await load();
    expect(await isTemplateAwaited('101')).toBe(false);
    expect(await templateOf('101')).toMatchObject({ onStatus: '', questions: [] });
    reads = [];
    await load();
    expect(reads).toEqual([]);
    templates[1] = { types: [101], code: 2 };
    await load();
    await load();
    expect(reads).toEqual(['101']);
  },
);
