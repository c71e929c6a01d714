import { beforeEach, expect, test, vi } from 'vitest';
import { commit, getKV } from '../core/store/store.ts';
import { getDOM } from '../kit/controls/binding.ts';
import { showFault, type Fault } from '../kit/controls/fault.ts';
import {
  ask,
  currentPage,
  goBackOne,
  registerPages,
  resetTo,
  transition,
  type OpenPage,
} from '../kit/pages.ts';
import { startClient } from '../testing/client.ts';
import { newEntry, type NewEntry } from './new-entry.ts';

declare module '../kit/pages.ts' {
  interface Pages {
    pageNewNote: void;
  }
  interface Answers {
    pageNewNote: string;
  }
}

const FAULT = { text: 'Please enter a text', field: 'noteText' };
const UNTOUCHED = { id: '', text: '' };

let opened: OpenPage<'pageNewNote'>;
let note: NewEntry<typeof UNTOUCHED> | undefined;
let count = 0;

registerPages({
  pageMenu: async () => ({ markup: '<h1>Menu</h1>' }),
  pageNewNote: async () => ({
    markup: '<h1>New Note</h1><div id="noteFields"></div>',
    async pageNewNoteLoaded(page: OpenPage<'pageNewNote'>): Promise<void> {
      opened = page;
      note = undefined;
      const content = getDOM('noteFields');
      count += 1;
      const untouched = { ...UNTOUCHED, id: `note ${count}` };
      const entering = { draftKey: 'newNote', untouched, fixed: ['id'] as const, content };
      note = await newEntry<typeof UNTOUCHED>(entering, page.signal);
    },
  }),
});

async function isOpen() {
  await vi.waitFor(() => expect(note).toBeDefined());
  return note!.typed;
}
const line = () => document.querySelector<HTMLElement>('.begun')?.innerText.replace(/\s+/g, ' ');

let press: number;
let said: readonly string[];

beforeEach(async () => {
  note = undefined;
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 11, 30, 16, 10) });
  ({ said } = await startClient({ press: () => press }));
  await resetTo('pageMenu');
  return async () => {
    await resetTo('pageMenu');
    vi.useRealTimers();
  };
});

test('What was left by a tab says since when it is there, and gives way to a new one for whoever has asked', async () => {
  void ask('pageNewNote');
  const first = await isOpen();
  expect(line()).toBeUndefined();
  first.change({ text: 'Al' });
  await resetTo('pageMenu');

  vi.setSystemTime(new Date(2027, 0, 2, 9, 5));
  const answer = ask('pageNewNote');
  const left = await isOpen();
  expect(left.value).toMatchObject({ id: first.value.id, text: 'Al' });
  expect(line()).toBe('Begun 12/30, 4:10 PM Start Anew');

  press = 1;
  getDOM('btnStartAnew').click();
  await vi.waitFor(() => expect(said).toHaveLength(1));
  await vi.waitFor(() => expect(getDOM('btnStartAnew').ariaBusy).toBeNull());
  expect(left.value.text).toBe('Al');

  press = 2;
  getDOM('btnStartAnew').click();
  await vi.waitFor(() => expect(line()).toBeUndefined());
  const next = await isOpen();
  expect(next.value.text).toBe('');
  expect(next.value.id).not.toBe(first.value.id);
  expect(new Date(next.value.at).getFullYear()).toBe(2027);
  await opened.answer('Betty');
  expect(await answer).toBe('Betty');
});

test('Who comes back hours later to an empty form begins then, and reads since when words are there', async () => {
  void ask('pageNewNote');
  const first = await isOpen();
  const comeBack = () => document.dispatchEvent(new Event('visibilitychange'));
  comeBack();
  expect(await isOpen()).toBe(first);
  vi.setSystemTime(new Date(2026, 11, 31, 9));
  comeBack();
  await vi.waitFor(() => expect(note?.typed.value.at).toBeGreaterThan(first.value.at));

  const next = await isOpen();
  next.change({ text: 'Al' });
  comeBack();
  expect(line()).toBeUndefined();
  vi.setSystemTime(new Date(2027, 0, 2, 9));
  comeBack();
  expect((await isOpen()).value.text).toBe('Al');
  expect(line()).toBe('Begun 12/31, 9:00 AM Start Anew');
});

test('Who comes back to a form finds what they have entered in another window since', async () => {
  void ask('pageNewNote');
  const first = await isOpen();
  const comeBack = () => document.dispatchEvent(new Event('visibilitychange'));
  first.change({ text: 'Al' });
  comeBack();
  await vi.waitFor(async () => expect(await getKV(first.storeKey)).toContain('Al'));
  const continued = { ...first.value, text: 'Alice' };
  await commit([[first.storeKey, JSON.stringify(continued)]]);
  comeBack();
  await vi.waitFor(() => expect(note?.typed.value).toEqual(continued));
  expect(said).toEqual([]);

  // What was begun anew there is another one.
  await commit([[first.storeKey, JSON.stringify({ ...continued, id: 'theirs', text: 'Bo' })]]);
  expect(await note!.typed.isContinued()).toBe(false);
});

test('A form that lay below another page for hours says since when', async () => {
  void ask('pageNewNote');
  await isOpen();
  const turnAway = async (hours: number) => {
    await transition('pageMenu');
    vi.setSystemTime(Date.now() + hours * 3_600_000);
    await goBackOne();
    return line();
  };
  expect([await turnAway(0.5), await turnAway(60)]).toEqual([
    undefined,
    'Begun 12/30, 4:10 PM Start Anew',
  ]);
});

test('Back gives up what was typed once the user has agreed', async () => {
  void ask('pageNewNote');
  (await isOpen()).change({ text: 'Al' });
  press = 1;
  await goBackOne();
  expect([currentPage(), said.length]).toEqual(['pageNewNote', 1]);
  press = 2;
  await goBackOne();
  expect(currentPage()).toBe('pageMenu');
  void ask('pageNewNote');
  await vi.waitFor(() => expect(currentPage()).toBe('pageNewNote'));
  expect([(await isOpen()).value.text, line()]).toEqual(['', undefined]);
});

test.each<[string, () => Promise<Fault | undefined>]>([
  ['shown for it', async () => FAULT],
  ['shown by the check itself', () => showFault(FAULT).then(() => undefined)],
])(
  'From the tap on nothing more can be entered, until the focus is at a fault that is %s',
  async (_, check) => {
    void ask('pageNewNote');
    await isOpen();
    const content = getDOM('noteFields');
    content.innerHTML = '<input id="noteText" />';
    const asked = Promise.withResolvers<void>();
    const saving = note!.save(() => asked.promise.then(check));
    expect(content.inert).toBe(true);
    asked.resolve();
    await saving;
    expect([said, document.activeElement?.id, content.inert]).toEqual([
      [FAULT.text],
      'noteText',
      false,
    ]);
  },
);

test('While a slow server is asked, Back leads on without a question, and what was entered is saved', async () => {
  void ask('pageNewNote');
  (await isOpen()).change({ text: 'Al' });
  const asked = Promise.withResolvers<void>();
  const store = vi.fn(async () => {});
  const saving = note!.save(() => asked.promise.then(() => store));
  await goBackOne();
  expect([currentPage(), said]).toEqual(['pageMenu', []]);
  asked.resolve();
  await saving;
  expect(store).toHaveBeenCalledOnce();
});
