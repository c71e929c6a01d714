/** The list of what the user has to bring to the task. */
import { html, nothing } from 'lit-html';
import type { Props } from '../section.ts';

export function partsAndTools({ record: { partsAndTools: lines } }: Props) {
  if (lines.length === 0) return nothing;
  return html`<details id="liPMPartsAndTools" open>
    <summary><h2>Parts and Tools</h2></summary>
    <ol id="dlPartsAndTools">
      ${lines.map((line, index) => html`<li>${index + 1}. ${line}</li>`)}
    </ol>
  </details>`;
}
