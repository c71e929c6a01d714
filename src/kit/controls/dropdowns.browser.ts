import { beforeEach, expect, test } from 'vitest';
import {
  getDropdownObject,
  getDropdownVal,
  populateDropdown,
  setDropdownVal,
} from './dropdowns.ts';

let select: HTMLSelectElement;

beforeEach(() => {
  select = document.body.appendChild(document.createElement('select'));
});

/** What the user reads, the headers of groups in brackets. */
function shown(): string[] {
  return [...select.querySelectorAll('option, optgroup')].map((element) =>
    element instanceof HTMLOptGroupElement ? `[${element.label}]` : element.textContent,
  );
}

const names = (...list: string[]) => list.map((name, index) => ({ id: index + 1, name }));

test('Sorting leaves the first row in front', () => {
  populateDropdown({ src: select, elements: names('-- Select --', 'b', 'A'), alphaSort: true });
  expect(shown()).toEqual(['-- Select --', 'A', 'b']);
  select.selectedIndex = 1;
  expect(getDropdownObject(select)).toEqual({ id: 3, name: 'A' });
});

test('Groups stand under their headers, the top one first', () => {
  populateDropdown({
    src: select,
    elements: [
      { id: 1, name: 'Lamp out', category: 'Lighting' },
      { id: 2, name: 'No group', category: '' },
      { id: 3, name: 'Leak', category: 'Plumbing' },
      { id: 4, name: 'Any', category: '-- Select --' },
      { id: 5, name: 'Flicker', category: 'Lighting' },
      { id: 6, name: 'Other', category: 'Hidden' },
    ],
    groupBy: 'category',
    autoPrefix: true,
    topCategory: '-- Select --',
    hideCategories: ['-- Hidden --'],
    sortSubcategories: true,
  });
  expect(shown()).toEqual([
    '-- Select --',
    'Any',
    '[-- Lighting --]',
    'Flicker',
    'Lamp out',
    '[-- Plumbing --]',
    'Leak',
    'Other',
  ]);
  expect(getDropdownVal(select)).toBe(-1);
  expect(getDropdownObject(select)).toBeUndefined();
  setDropdownVal(select, '3');
  expect(getDropdownVal(select)).toBe(3);
});

test.each([
  ['a number', { defaultValue: 2 }, 'B'],
  ['its text, compared strictly', { defaultValue: '2' }, 'Zero'],
  ['its text, compared loosely', { defaultValue: '2', strictCompare: false }, 'B'],
  ['a row that stands in for another', { defaultValue: 40 }, 'Override'],
  ['the last of several', { defaultValue: 3 }, 'Second 3'],
  ['zero, which is no choice', { defaultValue: 0 }, 'Zero'],
  ['a label', { defaultValByText: 'B' }, 'B'],
  ['nothing', {}, 'Zero'],
])('Preselects by %s', (_case, preselection, expected) => {
  const elements = [
    { id: 9, name: 'Zero' },
    { id: 0, name: 'Real zero' },
    { id: 2, name: 'B' },
    { id: 3, name: 'First 3' },
    { id: 3, name: 'Second 3' },
    { id: 4, name: 'Override', defaultId: 40 },
    null,
  ];
  populateDropdown({ src: select, elements, ...preselection });
  expect(getDropdownObject(select)).toMatchObject({ name: expected });
});

test('An unknown value leaves the choice; an unfilled or empty list has none', () => {
  expect(getDropdownVal(select)).toBeUndefined();
  populateDropdown({ src: select, elements: [] });
  expect(getDropdownVal(select)).toBeUndefined();
  populateDropdown({ src: select, elements: names('A', 'B'), defaultValue: 2 });
  setDropdownVal(select, 77);
  expect(getDropdownVal(select)).toBe(2);
});
