import { html, render } from 'lit-html';
import { beforeEach, expect, test, vi } from 'vitest';
import '../kit/look/look.css';
import { enter, field, find } from '../testing/screen.ts';
import { answerFields } from './answer-fields.ts';
import {
  answersTo,
  asInput,
  type Answer,
  type Answers,
  type Kind,
  type Question,
} from './question.ts';

const holder = document.body.appendChild(document.createElement('div'));
beforeEach(() => render(html``, holder));

function ask(id: string, kind: Kind, more: Partial<Question> = {}): Question {
  const label = `What of ${id}?`;
  const none = { isRequired: false, choices: [], answer: [], faultIn: () => undefined };
  return { id, field: id, kind, label, ...none, ...more };
}

/** Drawn only once: later changes are drawn by the fields themselves. */
function show(questions: readonly Question[], beside?: (question: Question) => unknown) {
  let value: Answers = {};
  const change = (answers: Answers) => {
    value = { ...value, ...answers };
  };
  const entered = {
    get value() {
      return value;
    },
    change,
  };
  render(answerFields(questions, entered, beside), holder);
  return { answers: () => answersTo(questions, value) };
}

const box = (value: string) => holder.querySelector<HTMLInputElement>(`[value="${value}"]`)!;

test('A choice opens a question, whose answer is one of its own', () => {
  const why = ask('why', 'line', { answer: ['Rust'] });
  const choices = [
    { id: 'ok', name: 'Pass' },
    { id: 'bad', name: 'Fail', opens: why },
  ];
  for (const kind of ['radio', 'list'] as const) {
    render(html``, holder);
    const { answers } = show([ask('state', kind, { choices }), ask('note', 'line')]);
    const choose = (chosen: number) => {
      if (kind === 'radio') return box(choices[chosen]!.id).click();
      const list = find('state') as unknown as HTMLSelectElement;
      list.selectedIndex = chosen;
      list.dispatchEvent(new Event('change'));
    };
    enter('note', 'Ladder');
    expect(find('why'), kind).toBeNull();
    choose(1);
    expect(find('why')!.value).toBe('Rust');
    enter('why', 'Worn out');
    expect(answers()).toEqual({ state: ['bad'], why: ['Worn out'], note: ['Ladder'] });
    choose(0);
    expect(find('why')).toBeNull();
    choose(1);
    expect(find('why')!.value).toBe('Worn out');
  }
});

test.each<[Kind, string[], boolean, boolean]>([
  ['list', [''], true, true],
  ['list', ['', 'ok'], true, false],
  ['list', [''], false, false],
  ['radio', [], true, true],
  ['boxes', [], true, true],
  ['boxes', ['ok'], true, false],
  ['line', [], true, false],
])('A %s of %j that is required: %s, says that it can’t be answered: %s', (...known) => {
  const [kind, ids, isRequired, isSaid] = known;
  const choices = ids.map((id) => ({ id, name: id }));
  const faultIn = ([answer = '']: Answer) => (isRequired && !answer ? 'Required' : undefined);
  show([ask('state', kind, { choices, isRequired, faultIn })]);
  expect(holder.innerText.includes('no answers to choose from')).toBe(isSaid);
  expect(find('state')).not.toBeNull();
});

test('An answer of several lines that is typed back to the saved one is no input', () => {
  const questions = [ask('note', 'text', { answer: ['Rust\r\nand dust'] })];
  const { answers } = show(questions);
  enter('note', 'Rust');
  expect(asInput(questions, answers())).toEqual({ note: ['Rust'] });
  enter('note', 'Rust\r\nand dust');
  expect(asInput(questions, answers())).toEqual({ note: undefined });
});

test('A tick and a date are answers, too', () => {
  const { answers } = show([
    ask('seen', 'tick', { answer: ['true'] }),
    ask('due', 'date', { answer: ['08/15/2016'] }),
  ]);
  expect([find('seen')!.checked, find('due')!.value]).toEqual([true, '2016-08-15']);
  find('seen')!.click();
  find('due')!.value = '2016-09-01';
  find('due')!.dispatchEvent(new Event('change'));
  expect(answers()).toEqual({ seen: [], due: ['09/01/2016'] });
});

test('Of many questions the first are there at once, and the last soon, as they were answered', async () => {
  const questions = Array.from({ length: 500 }, (_, index) => ask(`q${index}`, 'line'));
  const { answers } = show(questions, ({ id }) => html`<button id="photo_${id}">Photo</button>`);
  expect([find('photo_q5'), find('q499')]).toEqual([expect.anything(), null]);
  enter('q5', 'Dust');
  await vi.waitFor(() => expect(find('photo_q499')).not.toBeNull());
  enter('q499', 'Rain');
  expect(find('q5')!.value).toBe('Dust');
  expect(answers()).toMatchObject({ q5: ['Dust'], q499: ['Rain'] });
});

test('Short fields stand side by side, however many there are', async () => {
  const short = Array.from({ length: 11 }, (_, index) => ask(`short${index}`, 'line'));
  holder.className = 'pair';
  show([ask('long', 'text'), ...short]);
  const top = async (id: string) => (await field(id)).getBoundingClientRect().top;
  expect(await top('short9')).toBe(await top('short8'));
  holder.className = '';
});
