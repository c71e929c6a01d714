/**
 * Draws the first rows of a long form at once and the rest a moment later, so that the form opens quickly.
 *
 *     gradually(questions, (question) => textField({ … }))
 */
import { html, nothing } from 'lit-html';
import { AsyncDirective, directive } from 'lit-html/async-directive.js';
import { painted } from '../painted.ts';
import './gradually.css';

/** More rows than fit on a screen. */
const BATCH = 10;

export function gradually<Row>(rows: readonly Row[], draw: (row: Row) => unknown): unknown {
  if (rows.length <= BATCH) return rows.map(draw);
  const batches = Array.from({ length: Math.ceil(rows.length / BATCH) }, (_, index) =>
    rows.slice(index * BATCH, (index + 1) * BATCH),
  );
  return batches.map((batch, index) => {
    const drawBatch = () => batch.map(draw);
    return html`<div class="batch">${index === 0 ? drawBatch() : afterPaint(drawBatch)}</div>`;
  });
}

const afterPaint = directive(
  class extends AsyncDirective {
    #draw: (() => unknown) | undefined;
    #isShown = false;

    render(draw: () => unknown): unknown {
      if (!this.#draw) void painted().then(() => this.#show());
      this.#draw = draw;
      return this.#isShown ? draw() : nothing;
    }

    #show(): void {
      this.#isShown = true;
      if (this.isConnected) this.setValue(this.#draw!());
    }
  },
);
