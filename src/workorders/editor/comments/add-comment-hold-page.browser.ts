import { beforeEach, expect, test, vi } from 'vitest';
import { TABLES } from '../../../core/store/database.ts';
import { getPMO } from '../../../core/session/session.ts';
import { provide } from '../../../device/bridge.ts';
import { webServices } from '../../../device/web/services.ts';
import {
  currentPage,
  goBackOne,
  jumpTo,
  registerPages,
  transition,
  type PageId,
} from '../../../kit/pages.ts';
import type { Write } from '../../../records/save.ts';
import { decodeWorkOrder, type WorkOrder } from '../../work-order.ts';
import type { Editor, Scene } from '../section.ts';
import { askToHold } from './hold.ts';

const OTHER = { markup: '<h1>Other</h1>' };
registerPages({
  pageWOList: async () => OTHER,
  pageWOEdit: async () => OTHER,
  pageAddCommentHold: () => import('./add-comment-hold-page.ts'),
});

let save = vi.fn<(write: Write<WorkOrder>) => Promise<boolean>>();

beforeEach(async () => {
  provide(webServices({ database: crypto.randomUUID(), tables: TABLES }));
  save = vi.fn(async () => true);
  await jumpTo('pageWOList', 'pageWOEdit');
});

async function ask(mode: 'hold' | 'resolve'): Promise<void> {
  const order = decodeWorkOrder({ serviceRequestId: 17 });
  const host = { show: (page: PageId) => transition(page) };
  await askToHold({
    mode,
    scene: { order, session: getPMO() } as Scene,
    editor: { host, save, draftKey: 'wo_17' } as unknown as Editor,
    isCritical: true,
  });
  await vi.waitFor(() => expect(find('txtStatusComment')).not.toBeNull());
}

const find = (id: string) => document.getElementById(id) as HTMLTextAreaElement | null;

function type(text: string): void {
  find('txtStatusComment')!.value = text;
  find('txtStatusComment')!.dispatchEvent(new Event('input'));
}

test('A hold needs a reason, going on needs none, and what was cancelled is gone', async () => {
  await ask('hold');
  expect(find('txtStatusCommentRequiredAsterisk')).not.toBeNull();
  type('Part on ');
  await goBackOne();
  await ask('hold');
  expect(find('txtStatusComment')!.value).toBe('');
  await goBackOne();

  await ask('resolve');
  expect(find('txtStatusCommentRequiredAsterisk')).toBeNull();
  find('btnAddCommentForHoldPageAction')!.click();
  await vi.waitFor(() => expect(currentPage()).toBe('pageWOEdit'));
  expect(save.mock.lastCall![0].parameters).toMatchObject({ fsbmt: 'submitEndHold', comment: '' });
});

test('Who goes back while the hold is saved isn’t taken back twice', async () => {
  await ask('hold');
  type('Part on order');
  save.mockImplementation(async () => goBackOne());
  const button = find('btnAddCommentForHoldPageAction')!;
  button.click();
  await vi.waitFor(() => expect(button.hasAttribute('aria-busy')).toBe(false));
  expect(currentPage()).toBe('pageWOEdit');
});
