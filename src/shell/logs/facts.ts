/** One line a field: what it is called, then what it says. */
import { html, type TemplateResult } from 'lit-html';
import './logs.css';

type Fact = readonly [label: string, value: unknown];

/** Fields that are not there are left out. */
export function facts(all: readonly Fact[]): TemplateResult {
  return html`<dl class="facts">
    ${all
      .filter(([, value]) => value !== undefined)
      .map(
        ([label, value]) =>
          html`<div>
            <dt>${label}</dt>
            <dd>${value}</dd>
          </div>`,
      )}
  </dl>`;
}
