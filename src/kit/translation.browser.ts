import './translation.ts';
import { html, nothing, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { afterEach, expect, test } from 'vitest';
import { translatePage } from '../testing/translator.ts';
import { choice } from './controls/choice.ts';

translatePage();
const holder = document.body.appendChild(document.createElement('div'));
afterEach(() => render(nothing, holder));

/** What is on screen once the browser has translated it. */
async function shown(): Promise<string> {
  await expect.poll(() => holder.querySelector('font')).not.toBeNull();
  return holder.innerText.replaceAll(/\s+/g, ' ').trim();
}

test('Texts change, come and go, whatever stands beside them', async () => {
  const line = (sign: unknown, count: unknown) =>
    render(html`<p>${sign} waiting: ${count} of ${9}, <b>${count}</b> now</p>`, holder);
  const all = [
    ['!', 1],
    [html`<i>!!</i>`, 2],
    ['', 3],
    [[html`<i>a</i>`, 'b'], ''],
    [nothing, 4],
  ];
  const read: string[] = [];
  for (const [sign, count] of all) {
    line(sign, count);
    read.push(await shown());
  }
  expect(read).toEqual([
    '! waiting: 1 of 9, 1 now',
    '!! waiting: 2 of 9, 2 now',
    'waiting: 3 of 9, 3 now',
    'ab waiting: of 9, now',
    'waiting: 4 of 9, 4 now',
  ]);
});

test('The rows of a list come, move, change and go', async () => {
  const read: string[] = [];
  const lists = [['a', 'b', 'c'], ['c', 'x', 'a'], ['x'], ['x', 'b']];
  for (const rows of lists) {
    const row = (name: string, index: number) => html`<li>${index} is ${name}</li>`;
    render(
      html`<h2>${rows.length} rows</h2>
        ${repeat(rows, (name) => name, row)} end`,
      holder,
    );
    read.push(await shown());
  }
  expect(read).toEqual([
    '3 rows 0 is a 1 is b 2 is c end',
    '3 rows 0 is c 1 is x 2 is a end',
    '1 rows 0 is x end',
    '2 rows 0 is x 1 is b end',
  ]);
});

test('A drop-down offers what it would choose', async () => {
  const chosen: string[] = [];
  const names = [['Too Hot', 'Leak', 'Odor'], ['Lights Out'], ['Power Outlet', 'Lights Out']];
  for (const group of names) {
    const rows = group.map((name) => ({ name }));
    const choose = ({ name }: { readonly name: string }) => chosen.push(name);
    render(choice({ id: 'ddType', label: 'ISSUE TYPE', rows, choose }), holder);
    await shown();
    const list = holder.querySelector('select')!;
    const offered = [...list.options].map(({ text }) => text);
    for (const index of offered.keys()) {
      list.selectedIndex = index;
      list.dispatchEvent(new Event('change'));
    }
    expect(offered).toEqual(group);
    expect(chosen.splice(0)).toEqual(group);
  }
});
