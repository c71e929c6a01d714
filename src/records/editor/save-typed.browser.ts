import { expect, test, vi } from 'vitest';
import { commit, getKV, type StoreOps } from '../../core/store/store.ts';
import { draft } from '../../kit/drafts.ts';
import { aChange } from '../../testing/change.ts';
import { startClient } from '../../testing/client.ts';
import type { Editable, Write } from '../save.ts';
import { createSaveTyped } from './save-typed.ts';

const write = (text: string): Write<Editable> => aChange({ text });

async function open(save: (steps: StoreOps) => Promise<void> = commit) {
  const { said } = await startClient();
  const typed = await draft('wo_17_comment', { text: '' }, new AbortController().signal);
  const saved: unknown[] = [];
  const saveTyped = createSaveTyped<Editable>(async (one, steps) => {
    await save(steps);
    saved.push(one);
  }, vi.fn());
  return { said, typed, saved, saveTyped };
}

test('What is typed on while the rest is saved stays', async () => {
  const { typed, saved, saveTyped } = await open();
  typed.change({ text: 'Leak' });
  document.body.innerHTML =
    '<form id="liComment"><label class="field">COMMENT <input value="Leak" /></label></form>';
  const saving = saveTyped('liComment', typed, ({ text }) => write(text), 'Saved');
  typed.change({ text: 'Leak, and smoke' });
  expect(await saving).toBe(true);
  expect(saved).toEqual([[{ ...write('Leak'), formValues: [['COMMENT', 'Leak']] }]]);
  expect(typed.value.text).toBe('Leak, and smoke');
  await vi.waitFor(async () => expect(await getKV(typed.storeKey)).toContain('smoke'));
});

test('What could not be saved stays, and so does what the user has to mend', async () => {
  const full = new Error('No room');
  const { said, typed, saved, saveTyped } = await open(() => Promise.reject(full));
  typed.change({ text: 'Leak' });
  await expect(saveTyped('liComment', typed, ({ text }) => write(text), 'Saved')).rejects.toBe(
    full,
  );
  expect(await saveTyped('liComment', typed, () => ({ text: 'Too short' }), 'Saved')).toBe(false);
  expect([said, saved, typed.value.text]).toEqual([['Too short'], [], 'Leak']);
});
