import { render } from 'lit-html';
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { registerPages, resetTo } from '../pages.ts';
import { choice, type Choice } from './choice.ts';

interface Issue {
  readonly name: string;
  readonly category: string;
}

const ISSUES: readonly Issue[] = [
  { name: '-- Select --', category: '' },
  { name: 'Lamp out', category: 'Lighting' },
  { name: 'Leak', category: 'Plumbing' },
  { name: 'Flicker', category: 'Lighting' },
];

const holder = document.body.appendChild(document.createElement('div'));
const choose = vi.fn<(row: Issue) => unknown>();
beforeEach(() => choose.mockClear());

function draw(rows: readonly Issue[], more: Partial<Choice<Issue>> = {}): void {
  const groupOf = ({ category }: Issue) => category;
  render(choice({ id: 'ddIssue', label: 'ISSUE TYPE', rows, choose, groupOf, ...more }), holder);
}

test('A short list stands under its headings and gives back the row itself', () => {
  draw(ISSUES, { chosen: ISSUES[2] });
  const select = holder.querySelector('select')!;
  expect(select.selectedOptions[0]!.text).toBe('Leak');
  expect([...select.querySelectorAll('optgroup')].map(({ label }) => label)).toEqual([
    'Lighting',
    'Plumbing',
  ]);
  select.value = [...select.options].find(({ text }) => text === 'Flicker')!.value;
  select.dispatchEvent(new Event('change'));
  expect(choose).toHaveBeenCalledWith(ISSUES[3]);
});

test('A long list is searched by typing, whatever marks and capitals', async () => {
  const tenants = Array.from({ length: 9000 }, (_, number) => ({
    name: `Café ${number}`,
    category: number % 2 ? 'North Tower' : 'South Tower',
  }));
  draw(tenants, { chosen: tenants[5] });
  // Such as a look at a server that doesn't answer.
  choose.mockReturnValueOnce(new Promise(() => {}));
  const button = holder.querySelector('button')!;
  await expect.element(button).toHaveAccessibleName('ISSUE TYPE Café 5');
  button.click();
  await expect.element(page.getByRole('dialog', { name: 'Search issue type' })).toBeVisible();
  const input = document.querySelector<HTMLInputElement>('dialog input')!;
  input.value = 'cafe 8991 north';
  input.dispatchEvent(new Event('input'));
  const rows = document.querySelectorAll<HTMLElement>('dialog li button');
  expect(rows).toHaveLength(1);
  rows[0]!.click();
  await vi.waitFor(() => expect(choose).toHaveBeenCalledWith(tenants[8991]));
  expect(document.querySelector('dialog')).toBeNull();

  // The user can choose again at once. The one that was chosen before is no change.
  button.click();
  const again = () => document.querySelectorAll<HTMLElement>('dialog li button')[5];
  await vi.waitFor(() => expect(again()).toBeDefined());
  again()!.click();
  await vi.waitFor(() => expect(document.querySelector('dialog')).toBeNull());
  expect(choose).toHaveBeenCalledTimes(1);
});

test('Among places what is known comes first, and what is none of them can be entered', async () => {
  const places = ['Kitchen', 'Roof', 'Kit store'].map((name) => ({ name, category: '' }));
  const toRow = (name: string) => ({ name, category: '' });
  draw(places, { own: { longest: 30, toRow } });
  const enter = async (typed: string) => {
    holder.querySelector('button')!.click();
    const input = await vi.waitFor(() => document.querySelector<HTMLInputElement>('dialog input')!);
    input.value = typed;
    input.dispatchEvent(new Event('input'));
    const rows = [...document.querySelectorAll('dialog .row-title')];
    input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
    await vi.waitFor(() => expect(document.querySelector('dialog')).toBeNull());
    return rows.map(({ textContent }) => textContent);
  };
  expect(await enter('kit')).toEqual(['Kitchen', 'Kit store', '“kit”']);
  expect(choose).toHaveBeenLastCalledWith(toRow('kit'));
  expect(await enter('kitchen ')).toEqual(['Kitchen']);
  // The first one is what was chosen already.
  expect(await enter('roof')).toEqual(['Roof']);
  expect(choose).toHaveBeenLastCalledWith(places[1]);
});

test('A search ends when the user is led to another page', async () => {
  registerPages({ pageMenu: async () => ({ markup: '<h1>Menu</h1>' }) });
  draw(Array.from({ length: 40 }, () => ISSUES[1]!));
  holder.querySelector('button')!.click();
  await vi.waitFor(() => expect(document.querySelector('dialog:modal')).not.toBeNull());
  await resetTo('pageMenu');
  await vi.waitFor(() => expect(document.querySelector('dialog')).toBeNull());
  expect(choose).not.toHaveBeenCalled();
});
