/**
 * What stands in the fields of a form, each under its name, as the user has it before them. It goes along
 * with a change, so that it can be read and entered again should the server refuse that.
 */
import type { FormValues } from '../../core/queue/write.ts';
import { writtenIn } from './fields.ts';

/** A group of choices is one field, whatever it holds. */
const GROUP = 'fieldset:has(> legend)';
/** What the form fills in by itself, or was entered on a page of its own, stands there as a fact. */
const FACT = '.facts.entered > div';
const FIELDS = `${GROUP}, .field, .tick, ${FACT}`;

/** By the id of what holds the fields, or by that itself. */
export function formInWords(form: string | HTMLElement): FormValues {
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

/** 1 h 30 min, in the words beside the fields. */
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
  // The first row may only say what there is to choose.
  return control.selectedIndex === 0 && text.startsWith('Select') ? '' : chosen(text);
}

/** The row for no choice is set apart in this way wherever there is one. */
const chosen = (text: string) => (text.startsWith('--') ? '' : text);
