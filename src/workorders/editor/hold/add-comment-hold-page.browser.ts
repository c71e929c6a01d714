import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { ask, currentPage, goBackOne, registerPages, resetTo } from '../../../kit/pages.ts';
import { startClient } from '../../../testing/client.ts';
import { enter, find } from '../../../testing/screen.ts';

registerPages({
  pageMenu: async () => ({ markup: '<h1>Menu</h1>' }),
  pageAddCommentHold: () => import('./add-comment-hold-page.ts'),
});

/** The button that the user presses when asked. */
let button: number;
let said: readonly string[];

beforeEach(async () => {
  button = 1;
  ({ said } = await startClient({ press: () => button }));
  await resetTo('pageMenu');
});

async function open(isRequired: boolean, quickReplies: readonly string[] = []) {
  const answer = ask('pageAddCommentHold', {
    title: 'Put on Hold',
    draftKey: 'wo_17_hold',
    rules: { quickReplies, keepInternal: { supported: false, default: false }, isRequired },
  });
  await vi.waitFor(() => expect(find('txtStatusComment')).not.toBeNull());
  // In an object, so that `await` doesn't wait for the answer yet.
  return { answer };
}

test('What was cancelled is gone, once the user agrees; what was handed over stays until it is saved', async () => {
  const { answer: cancelled } = await open(true);
  expect(find('txtStatusCommentRequiredAsterisk')).not.toBeNull();
  enter('txtStatusComment', 'Part on ');
  await goBackOne();
  expect(find('txtStatusComment')!.value).toBe('Part on ');
  button = 2;
  await goBackOne();
  expect(said).toHaveLength(2);
  expect(await cancelled).toBeUndefined();

  const { answer } = await open(true);
  expect(find('txtStatusComment')!.value).toBe('');
  enter('txtStatusComment', 'Part on order');
  find('btnAddCommentForHoldPageAction')!.click();
  expect(await answer).toMatchObject({
    comment: 'Part on order',
    isInternal: false,
    formValues: [['COMMENT', 'Part on order']],
  });
  expect(currentPage()).toBe('pageMenu');
  await open(true);
  expect(find('txtStatusComment')!.value).toBe('Part on order');
});

test('Going on needs no reason', async () => {
  const { answer } = await open(false);
  expect(find('txtStatusCommentRequiredAsterisk')).toBeNull();
  find('btnAddCommentForHoldPageAction')!.click();
  expect(await answer).toMatchObject({ comment: '' });
});

test.each([3, 40])('Of %i quick replies, one that was taken back isn’t sent', async (count) => {
  const replies = Array.from({ length: count }, (_, number) => `All done, visit ${number}`);
  const { answer } = await open(true, replies);
  const field = page.getByLabelText('QUICK REPLY');
  for (const name of ['All done, visit 2', 'Select Quick Reply (Optional)']) {
    if (count === 3) await userEvent.selectOptions(field, name);
    else {
      await field.click();
      await page.getByRole('dialog').getByRole('button', { name, exact: true }).click();
      await expect.element(field).toHaveTextContent(name);
    }
  }
  enter('txtStatusComment', 'Still leaking');
  find('btnAddCommentForHoldPageAction')!.click();
  expect(await answer).toMatchObject({ comment: ' Still leaking' });
});
