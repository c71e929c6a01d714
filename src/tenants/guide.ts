/**
 * A quick guide to a page: while it is on, each control says what it is for. The words stand beside
 * their control all the time, and are seen only then.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { bindEvent } from '../kit/controls/binding.ts';
import { icon } from '../kit/views/icons.ts';
import './guide.css';

/** The button turns the guide on and off; it is off at first. */
export function offerGuide(page: HTMLElement, button: HTMLElement): void {
  function turn(isOn: boolean): void {
    page.classList.toggle('guided', isOn);
    button.ariaExpanded = String(isOn);
    render(icon(isOn ? 'close' : 'help', 'Quick Guide'), button);
  }
  bindEvent(button, 'click', () => turn(!page.classList.contains('guided')));
  turn(false);
}

/** On top of the page. */
export function guideTitle(id: string, title: string): TemplateResult {
  return html`<h2 class="guide" id=${id}>Quick Guide<small>${title}</small></h2>`;
}

/** Above the control that they are about. */
export function hint(...lines: readonly string[]): TemplateResult {
  return html`<p class="guide hint lines">${lines.join('\n')}</p>`;
}
