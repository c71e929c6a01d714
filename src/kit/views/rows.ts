/** The rows of lists: each answers what, where, how urgent and by when without being opened. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { isPast, sayDeadline } from '../../core/text/deadlines.ts';
import { tap } from '../controls/binding.ts';
import { icon, type IconName } from './icons.ts';

export type Tone = 'good' | 'warn' | 'bad';

export interface Badge {
  readonly label: string;
  readonly icon?: IconName;
  readonly tone?: Tone;
}

export interface Row {
  readonly id?: string;
  /** In a list with several kinds: the icon for this row's kind. */
  readonly sign?: TemplateResult;
  readonly title: unknown;
  /** Below the title, from what to where; empty ones are left out. */
  readonly lines?: readonly string[];
  /** At the right, in lines: what happened or is due, the date, the time. */
  readonly when?: readonly string[];
  readonly badges?: readonly Badge[];
  readonly isCritical?: boolean;
  /** Without it a tap does nothing. */
  readonly open?: (() => unknown) | undefined;
}

export function badge({ label, icon: sign, tone }: Badge): TemplateResult {
  return html`<span class="badge ${tone ?? ''}">${sign ? icon(sign) : nothing}${label}</span>`;
}

export const CRITICAL: Badge = { label: 'Critical', icon: 'flag', tone: 'bad' };

/** How long there is to do something, such as: Acknowledge in 12 min. */
export function deadline(what: string, dueDate: string, now: number): Badge {
  const label = `${what} ${sayDeadline(dueDate, now)}`;
  return isPast(dueDate, now) ? { label, icon: 'alarm', tone: 'bad' } : { label, icon: 'clock' };
}

/** Says for how long something is overdue; empty if it isn't. */
export function overdue(dueDate: string, now: number): readonly Badge[] {
  if (!isPast(dueDate, now)) return [];
  const [first, ...rest] = sayDeadline(dueDate, now);
  return [{ label: first!.toUpperCase() + rest.join(''), icon: 'alarm', tone: 'bad' }];
}

/** Marks what is kept on this phone and not yet sent. */
export const WAITING: Badge = { label: 'Waiting to be sent', icon: 'wait', tone: 'warn' };

/** Marks what the server has refused. */
export const REFUSED: Badge = { label: 'Refused', icon: 'warning', tone: 'bad' };

/** Marks what was not sent, since others have decided meanwhile. */
export const NOT_SENT: Badge = { label: 'Not sent', icon: 'warning', tone: 'bad' };

/** For a text that would be misread on two lines, such as a time. */
export const unbroken = (text: string) => text.replaceAll(' ', '\u00a0');

export function row({
  id,
  sign,
  title,
  lines,
  when,
  badges,
  isCritical,
  open,
}: Row): TemplateResult {
  const kind = `row ${isCritical ? 'critical' : ''}`;
  const content = html`${sign ?? nothing}
    <span class="row-what">
      <span class="row-title">${title}</span>
      <span class="lines">${lines?.filter(Boolean).join('\n')}</span>
    </span>
    <span class="row-when lines">${when?.map(unbroken).join('\n')}</span>
    ${badges?.length ? html`<span class="badges">${badges.map(badge)}</span>` : nothing}`;
  if (!open) return html`<li id=${id ?? nothing} class=${kind}>${content}</li>`;
  return html`<li>
    <button id=${id ?? nothing} class=${kind} @click=${tap(open)}>${content}</button>
  </li>`;
}

/** The button below the rows that are drawn. The focus moves to the first new row. */
export function seeMore(grow: () => void, label = 'See More'): TemplateResult {
  const controlsIn = (holder: HTMLElement) => [
    ...holder.querySelectorAll<HTMLElement>('a, button, input, summary'),
  ];
  function click({ currentTarget: button }: Event): void {
    const holder = (button as HTMLElement).parentElement!;
    const before = new Set(controlsIn(holder));
    grow();
    const firstNew = controlsIn(holder).find((control) => !before.has(control));
    firstNew?.focus({ preventScroll: true });
  }
  return html`<button @click=${click}>${label}</button>`;
}
