/**
 * A quick guide to a page. While it is on, each control has a hint. The hints are always part of the page,
 * and hidden while the guide is off.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { bindEvent } from '../kit/controls/binding.ts';
import { icon } from '../kit/views/icons.ts';
import './guide.css';

/** The button turns the guide on and off; it is off at first. */
export function offerGuide(page: HTMLElement, button: HTMLElement): void {
  function toggle(isOn: boolean): void {
    page.classList.toggle('guided', isOn);
    button.ariaExpanded = String(isOn);
    render(icon(isOn ? 'close' : 'help', 'Quick Guide'), button);
  }
  bindEvent(button, 'click', () => toggle(!page.classList.contains('guided')));
  toggle(false);
}

/** The heading, at the top of the page. */
export function guideTitle(id: string, title: string): TemplateResult {
  return html`<h2 class="guide" id=${id}>Quick Guide<small>${title}</small></h2>`;
}

/** The hint for a control, shown above it. */
export function hint(...lines: readonly string[]): TemplateResult {
  return html`<p class="guide hint lines">${lines.join('\n')}</p>`;
}
