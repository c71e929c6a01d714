/**
 * Reads a form as text: the name and value of each field, as the user sees them. This is stored with a
 * change, so that its author can read and enter it again if the server refuses the change.
 */
import type { FormValues } from '../../core/queue/write.ts';
import { writtenIn } from './fields.ts';

/** Several controls under one legend count as one field. */
const GROUP = 'fieldset:has(> legend)';
/** Values that the form fills in by itself, or that were entered on another page. */
const FACT = '.facts.entered > div';
const FIELDS = `${GROUP}, .field, .tick, ${FACT}`;

/** `form` is the element around the fields, or its id. */
export function readFormValues(form: string | HTMLElement): FormValues {
  const holder = typeof form === 'string' ? document.getElementById(form) : form;
  return [...(holder?.querySelectorAll<HTMLElement>(FIELDS) ?? [])]
    .filter((field) => !field.parentElement!.closest(GROUP))
    .map((field) => [nameOf(field), valueOf(field)]);
}

const textOf = (node: Node | null | undefined) =>
  (node?.textContent ?? '').trim().replaceAll(/\s+/g, ' ');

function nameOf(field: HTMLElement): string {
  const head = field.querySelector('legend, dt');
  return textOf((head ?? field).querySelector('.name') ?? head ?? field.firstChild);
}

function valueOf(field: HTMLElement): string {
  if (field.matches(FACT)) return field.querySelector('dd')!.textContent!.trim();
  if (field.matches('.duration')) return durationIn(field);
  const ticked = [...field.querySelectorAll<HTMLInputElement>('input:checked')];
  if (field.matches('.tick')) return ticked.length > 0 ? 'Yes' : '';
  if (field.matches(GROUP)) {
    return ticked.map((box) => box.ariaLabel ?? textOf(box.closest('label'))).join(', ');
  }
  const control = field.querySelector('input, textarea, select, button');
  const value = control ? valueIn(control).trim() : '';
  return value && [value, textOf(field.querySelector('.unit'))].filter(Boolean).join(' ');
}

/** Such as 1 h 30 min, with the units that are shown beside the fields. */
function durationIn(field: HTMLElement): string {
  const parts = [...field.querySelectorAll('label')].map((label) => {
    const value = valueIn(label.querySelector('input, select')!);
    return value && `${value} ${label.lastChild!.textContent!.trim()}`;
  });
  return parts.filter(Boolean).join(' ');
}

function valueIn(control: Element): string {
  if (control instanceof HTMLInputElement) return writtenIn(control) ?? control.value;
  if (control instanceof HTMLTextAreaElement) return control.value;
  if (!(control instanceof HTMLSelectElement)) return chosen(textOf(control));
  const text = textOf(control.selectedOptions[0]);
  // The first row may be a prompt, such as "Select Type".
  return control.selectedIndex === 0 && text.startsWith('Select') ? '' : chosen(text);
}

/** A row that begins with "--" stands for no choice. */
const chosen = (text: string) => (text.startsWith('--') ? '' : text);
