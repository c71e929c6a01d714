import { html, render } from 'lit-html';
import { expect, test } from 'vitest';
import { choice } from './choice.ts';
import { duration } from './duration.ts';
import { readFormValues } from './form-values.ts';
import { dateField, momentField, textField, tick } from './fields.ts';

const TYPES = [{ name: '-- Select --' }, { name: 'Leak' }];
const TENANTS = Array.from({ length: 40 }, (_, index) => ({ name: `Tenant ${index}` }));
const choose = () => {};
const change = () => {};

test.each<[string, unknown, string[][]]>([
  [
    'a text, whole and on its lines',
    textField({ id: 'a', label: 'NOTES', value: 'One\n\nTwo ', lines: 3, isRequired: true }),
    [['NOTES', 'One\n\nTwo']],
  ],
  [
    'a number with its unit',
    textField({ id: 'a', label: '1. Boiler', value: '72', unit: 'psi', change }),
    [['1. Boiler', '72 psi']],
  ],
  [
    'dates as people write them',
    [
      dateField({ id: 'a', label: 'DUE', value: '08/15/2026' }),
      momentField({ id: 'b', label: 'ARRIVAL', value: '08/15/2026 01:05 PM' }),
    ],
    [
      ['DUE', '08/15/2026'],
      ['ARRIVAL', '08/15/2026 01:05 PM'],
    ],
  ],
  [
    'choices by their names, and none for the row of no choice',
    [
      choice({ id: 'a', label: 'TYPE', rows: TYPES, chosen: TYPES[1], choose }),
      choice({ id: 'b', label: 'OTHER TYPE', rows: TYPES, choose }),
      choice({ id: 'c', label: 'TENANT', rows: TENANTS, chosen: TENANTS[7], choose }),
    ],
    [
      ['TYPE', 'Leak'],
      ['OTHER TYPE', ''],
      ['TENANT', 'Tenant 7'],
    ],
  ],
  [
    'a span of time',
    duration({ id: 'a', label: 'TIME', minutes: 95, change }),
    [['TIME', '1 h 35 min']],
  ],
  [
    'ticks, and those of a group together',
    [
      tick({ id: 'a', label: 'Critical', isTicked: true, change }),
      html`<fieldset>
        <legend>NOTIFY BY</legend>
        ${['Email', 'Text', 'Fax'].map((label) =>
          tick({ id: label, label, isTicked: label !== 'Text', change }),
        )}
      </fieldset>`,
    ],
    [
      ['Critical', 'Yes'],
      ['NOTIFY BY', 'Email, Fax'],
    ],
  ],
])('A form says %s', (_, fields, expected) => {
  const form = document.createElement('form');
  document.body.replaceChildren(form);
  render(fields, form);
  expect(readFormValues(form)).toEqual(expected);
});
