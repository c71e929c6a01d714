import { beforeEach, expect, test, vi } from 'vitest';
import { provide } from '../device/bridge.ts';
import { bindEvent, getDOM } from './controls/binding.ts';
import { holdBack } from './leaving.ts';
import {
  ask,
  currentPage,
  goBackOne,
  jumpTo,
  pagesBelow,
  registerPages,
  resetTo,
  transition,
  type PageId,
  type Visit,
} from './pages.ts';

declare module './pages.ts' {
  interface Pages {
    pageList: void;
    pageEdit: { readonly id: number };
    pageQuestion: { readonly question: string };
    pageRecord: void;
    pageSlow: void;
    pageLate: void;
    pageUnwanted: void;
    pageGone: void;
  }
  interface Answers {
    pageQuestion: string;
  }
}

const visits: { page: PageId; visit: Visit }[] = [];
const slow = Promise.withResolvers<void>();
const late = Promise.withResolvers<void>();

function page(id: PageId, load = Promise.resolve()) {
  return async (): Promise<{ markup: string }> => {
    await load;
    return {
      markup: `<h1>${id}</h1><button class="back">Back</button><button id="${id}Button">Go</button><p style="height: 3000px"></p>`,
      [`${id}Shown`]: (visit: Visit) => void visits.push({ page: id, visit }),
    };
  };
}

registerPages({
  pageLogin: page('pageLogin'),
  pageMenu: page('pageMenu'),
  pageList: page('pageList'),
  pageEdit: page('pageEdit'),
  pageQuestion: page('pageQuestion'),
  pageSlow: page('pageSlow', slow.promise),
  pageLate: page('pageLate', late.promise),
  pageRecord: async () => ({
    markup: `<h1></h1><button id="btnRecord">Close</button>
      <details open><summary>Position</summary><button id="btnClear">Clear</button></details>`,
  }),
  pageUnwanted: page('pageUnwanted', new Promise(() => {})),
  pageGone: () => Promise.reject<{ markup: string }>(new Error('not there')),
});

function onScreen(): string[] {
  return [...document.querySelectorAll<HTMLElement>('.page')]
    .filter((element) => element.checkVisibility())
    .map(({ id }) => id);
}

/** Resolves once the browser's history is at this entry. */
async function standsAt(step: number): Promise<void> {
  await vi.waitFor(() => expect(history.state?.entry ?? 0).toBe(step));
  // The browser says so shortly before it tells the page.
  await new Promise((resolve) => setTimeout(resolve));
}

/** The phone's own Back, or its forward swipe, as the browser reports it. */
async function phone(direction: 'back' | 'forward'): Promise<void> {
  history[direction]();
  await new Promise((resolve) => addEventListener('popstate', resolve, { once: true }));
}

beforeEach(async () => {
  await resetTo('pageLogin');
  await standsAt(0);
  visits.length = 0;
});

test('Forward and Back walk the same trail, and a page that could not be fetched changes nothing', async () => {
  await transition('pageMenu');
  await transition('pageList');
  await expect(transition('pageGone')).rejects.toThrow('not there');
  expect(onScreen()).toEqual(['pageList']);
  expect(pagesBelow()).toEqual(['pageLogin', 'pageMenu']);

  expect(await goBackOne()).toBe(true);
  expect(onScreen()).toEqual(['pageMenu']);
  expect(visits.map(({ page, visit }) => [page, visit.backwards])).toEqual([
    ['pageMenu', false],
    ['pageList', false],
    ['pageMenu', true],
  ]);
  expect(visits.map(({ visit }) => visit.signal.aborted)).toEqual([true, true, false]);
});

test('Of two moves that overlap the later one holds', async () => {
  const first = transition('pageSlow');
  const second = transition('pageMenu');
  expect(await second).toBe(true);
  slow.resolve();
  expect(await first).toBe(false);
  expect(currentPage()).toBe('pageMenu');
  expect(onScreen()).toEqual(['pageMenu']);
});

test('A page that takes long to load doesn’t open over what the user has begun to type since', async () => {
  await transition('pageMenu');
  const opening = transition('pageUnwanted');
  getDOM('pageMenuButton').dispatchEvent(new Event('input', { bubbles: true }));
  expect(await opening).toBe(false);
  expect(onScreen()).toEqual(['pageMenu']);
});

test('The phone goes back as often as pages lie below', async () => {
  await jumpTo('pageMenu', 'pageList', ['pageEdit', { id: 1 }]);
  await standsAt(2);
  await phone('back');
  expect(onScreen()).toEqual(['pageList']);
  await phone('back');
  expect(onScreen()).toEqual(['pageMenu']);
  await standsAt(0);
  expect(await goBackOne()).toBe(false);
});

test('After a reset the phone leads to no earlier page, forward neither', async () => {
  await jumpTo('pageMenu', 'pageList', ['pageEdit', { id: 1 }]);
  await standsAt(2);
  await resetTo('pageLogin');
  await standsAt(0);
  await phone('forward');
  await standsAt(0);
  expect(onScreen()).toEqual(['pageLogin']);
});

test('Who comes back from another site doesn’t get there again when they open a page', async () => {
  await transition('pageMenu');
  await standsAt(1);
  await resetTo('pageLogin');
  await standsAt(0);
  history.pushState('another site', '');
  await phone('back');
  dispatchEvent(new PageTransitionEvent('pageshow', { persisted: true }));
  await transition('pageMenu');
  await standsAt(1);
  expect(onScreen()).toEqual(['pageMenu']);
});

test('A page holds Back, the phone’s too, until its question is answered', async () => {
  await jumpTo('pageMenu', 'pageList');
  await standsAt(1);
  let answer = Promise.withResolvers<boolean>();
  holdBack(() => answer.promise, visits.at(-1)!.visit.signal);

  await phone('back');
  expect(onScreen()).toEqual(['pageList']);
  await standsAt(1);
  answer.resolve(false);
  await answer.promise;
  expect(onScreen()).toEqual(['pageList']);

  answer = Promise.withResolvers<boolean>();
  await phone('back');
  answer.resolve(true);
  await vi.waitFor(() => expect(onScreen()).toEqual(['pageMenu']));
  await standsAt(0);
});

test('Back closes an open dialog first', async () => {
  await jumpTo('pageMenu', 'pageList');
  await standsAt(1);
  const dialog = document.body.appendChild(document.createElement('dialog'));
  provide({
    dialogs: {
      alert: () => Promise.resolve(),
      confirm: () => Promise.resolve(0),
      dismiss: async () => {
        dialog.close();
        return true;
      },
    },
  });
  dialog.showModal();
  await phone('back');
  await vi.waitFor(() => expect(dialog.open).toBe(false));
  expect(onScreen()).toEqual(['pageList']);
  await standsAt(1);
  await phone('back');
  expect(onScreen()).toEqual(['pageMenu']);
});

test('A camera doesn’t stay in front of the page that a notification has opened, but a question does', async () => {
  await jumpTo('pageMenu', 'pageList');
  const [camera, question] = ['live-view', 'dialog'].map((className) => {
    const dialog = document.body.appendChild(document.createElement('dialog'));
    dialog.className = className;
    dialog.showModal();
    return dialog;
  });
  await jumpTo('pageMenu', ['pageEdit', { id: 1 }]);
  expect([camera!.open, question!.open]).toEqual([false, true]);
  question!.remove();
});

test('Going back finds the page as it was left', async () => {
  await resetTo('pageMenu');
  const menu = document.getElementById('pageMenu')!;
  menu.style.cssText = 'height: 300px; overflow: auto';
  const button = document.getElementById('pageMenuButton')!;
  button.focus();
  menu.scrollTop = 700;
  await transition('pageList');
  expect(document.activeElement).toBe(document.querySelector('#pageList h1'));
  document.querySelector<HTMLElement>('#pageList .back')!.click();
  expect(menu.scrollTop).toBe(700);
  expect(document.activeElement).toBe(button);
});

test('Keys and readers begin at the headline once it has words, and where a button is gone; in a section, at its own', async () => {
  await transition('pageRecord');
  const headline = document.querySelector('#pageRecord h1')!;
  expect(document.activeElement).toBe(document.body);
  headline.textContent = 'Leak';
  await vi.waitFor(() => expect(document.activeElement).toBe(headline));
  const button = document.getElementById('btnRecord')!;
  bindEvent(button, 'click', () => button.remove());
  button.focus();
  button.click();
  await vi.waitFor(() => expect(document.activeElement).toBe(headline));
  const clear = getDOM('btnClear', HTMLButtonElement);
  bindEvent(clear, 'click', () => (clear.disabled = true));
  clear.focus();
  clear.click();
  await vi.waitFor(() => expect(document.activeElement!.textContent).toBe('Position'));
});

test('Two records of a kind lie on the way back, each as it was left', async () => {
  await jumpTo('pageMenu', ['pageEdit', { id: 1 }]);
  const note = document.querySelector('#pageEdit h1')!;
  note.textContent = 'half typed';
  await transition('pageList');
  await transition('pageEdit', { id: 2 });
  expect(document.querySelector('#pageEdit h1')!.textContent).toBe('pageEdit');
  const second = visits.at(-1)!.visit.signal;

  await goBackOne();
  expect(second.aborted).toBe(true);
  await goBackOne();
  expect(document.querySelector('#pageEdit h1')).toBe(note);
  expect(visits.at(-1)!.visit.args).toEqual({ id: 1 });
});

test.each([
  ['what was entered there', (visit: Visit<'pageQuestion'>) => visit.answer('yes'), 'yes'],
  ['nothing, after Back', () => goBackOne(), undefined],
  ['nothing, when the user goes elsewhere', () => resetTo('pageMenu'), undefined],
])('Who asks a page hears %s', async (_case, leave, expected) => {
  await jumpTo('pageMenu', 'pageList');
  const answer = ask('pageQuestion', { question: 'Sure?' });
  await vi.waitFor(() => expect(currentPage()).toBe('pageQuestion'));
  await leave(visits.at(-1)!.visit as Visit<'pageQuestion'>);
  expect(await answer).toBe(expected);
});

test.each<[string, (leave: Visit['leave']) => unknown, PageId[]]>([
  ['from the top', (leave) => leave(), ['pageMenu', 'pageList']],
  ['with the record that it has ended', (leave) => leave({ withOpener: true }), ['pageMenu']],
  [
    'for another page in its place',
    (leave) => leave({ to: 'pageLogin' }),
    ['pageMenu', 'pageList', 'pageLogin'],
  ],
  [
    'from below the page that the user has gone on to',
    async (leave) => {
      await transition('pageLogin');
      await leave({ withOpener: true });
    },
    ['pageMenu', 'pageLogin'],
  ],
  [
    'while the user is on the way to another page',
    async (leave) => {
      const going = transition('pageLate');
      await leave({ withOpener: true });
      late.resolve();
      await going;
    },
    ['pageMenu', 'pageLate'],
  ],
  [
    'no second time, when the user has gone back already',
    async (leave) => {
      await goBackOne();
      await leave({ withOpener: true });
    },
    ['pageMenu', 'pageList'],
  ],
])('A page that is done leaves the trail %s', async (_case, leave, expected) => {
  await jumpTo('pageMenu', 'pageList', ['pageEdit', { id: 1 }]);
  const { visit } = visits.at(-1)!;
  await leave(visit.leave);
  expect([...pagesBelow(), currentPage()]).toEqual(expected);
  expect(onScreen()).toEqual([currentPage()]);
  await standsAt(expected.length - 1);
});

test('Who asks a page hears of an answer that comes after the user has gone on', async () => {
  await jumpTo('pageMenu', 'pageList');
  const answer = ask('pageQuestion', { question: 'Sure?' });
  await vi.waitFor(() => expect(currentPage()).toBe('pageQuestion'));
  const { visit } = visits.at(-1)! as { visit: Visit<'pageQuestion'> };
  await transition('pageLogin');
  await visit.answer('yes');
  expect(await answer).toBe('yes');
  expect([...pagesBelow(), currentPage()]).toEqual(['pageMenu', 'pageList', 'pageLogin']);
});

test('A double tap that opened a page presses nothing there', async () => {
  await transition('pageMenu');
  const menu = document.getElementById('pageMenu')!;
  expect(getComputedStyle(menu).pointerEvents).toBe('none');
  await vi.waitFor(() => expect(getComputedStyle(menu).pointerEvents).toBe('auto'));
});
