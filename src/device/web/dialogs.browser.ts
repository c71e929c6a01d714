import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { webDialogs } from './dialogs.ts';

const dialogs = webDialogs();
const dialog = page.getByRole('alertdialog');

test('questions come one after the other and answer with the number of the pressed button', async () => {
  const answers = Promise.all([
    dialogs.confirm('Delete it?', 'First', ['Cancel', 'Delete']),
    dialogs.confirm('Save it?', 'Second', ['Discard', 'Save']),
  ]);
  await expect.element(dialog).toHaveAccessibleName('First');
  await expect.element(dialog).toHaveAccessibleDescription('Delete it?');
  await page.getByRole('button', { name: 'Delete' }).click();
  await expect.element(dialog).toHaveAccessibleName('Second');
  await page.getByRole('button', { name: 'Discard' }).click();
  expect(await answers).toEqual([2, 1]);
  await expect.element(dialog).not.toBeInTheDocument();
});

test.each([
  ['Escape', () => userEvent.keyboard('{Escape}')],
  ['Back', () => dialogs.dismiss()],
])('%s closes a question without a choice and the focus returns', async (_, close) => {
  const field = document.createElement('input');
  document.body.append(field);
  field.focus();
  const answer = dialogs.confirm('Delete it?', 'Question', ['Cancel', 'Delete']);
  await expect.element(page.getByRole('heading', { name: 'Question' })).toHaveFocus();
  // A stray key answers nothing.
  await userEvent.keyboard('{Enter}');
  await close();
  expect(await answer).toBe(0);
  expect(document.activeElement).toBe(field);
  field.remove();
});

test('a double tap answers no question that has just come up', async () => {
  const answer = dialogs.confirm('Delete it?', 'Question', ['Cancel', 'Delete']);
  await expect.element(dialog).toHaveStyle({ pointerEvents: 'none' });
  await page.getByRole('button', { name: 'Delete' }).click();
  expect(await answer).toBe(2);
});

test('who leaves takes all questions along, also those that are still to come', async () => {
  const answers = Promise.all(
    ['First', 'Second'].map((title) => dialogs.confirm('Delete it?', title, ['Cancel', 'Delete'])),
  );
  await expect.element(dialog).toHaveAccessibleName('First');
  await dialogs.dismiss(true);
  expect(await answers).toEqual([0, 0]);
  await expect.element(dialog).not.toBeInTheDocument();
});

test('an alert that comes while somebody types takes none of their keys for an answer', async () => {
  const field = document.body.appendChild(document.createElement('input'));
  await userEvent.type(field, 'Valve');
  const done = dialogs.alert('The server has refused a change.', 'Alert', 'OK');
  await expect.element(page.getByRole('heading', { name: 'Alert' })).toHaveFocus();
  await userEvent.keyboard(' {Enter}');
  await expect.element(dialog).toBeVisible();
  await userEvent.keyboard('{Tab}{Enter}');
  await done;
  expect(document.activeElement).toBe(field);
  field.remove();
});

test('an alert is done with its only button, which a key can press', async () => {
  const done = dialogs.alert('Saved.\nAll is well.', 'Alert', 'OK');
  await expect.element(page.getByRole('button', { name: 'OK' })).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await done;
  expect(await dialogs.dismiss()).toBe(false);
});
