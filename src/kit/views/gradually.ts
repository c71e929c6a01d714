/**
 * A long form whose first screen is there at once, with the rest right behind it: what is out of sight
 * holds up nobody.
 *
 *     gradually(questions, (question) => textField({ … }))
 */
import { html, nothing } from 'lit-html';
import { AsyncDirective, directive } from 'lit-html/async-directive.js';
import { painted } from '../painted.ts';
import './gradually.css';

/** As many rows as a screen shows, and some more. */
const BATCH = 10;

export function gradually<Row>(rows: readonly Row[], draw: (row: Row) => unknown): unknown {
  if (rows.length <= BATCH) return rows.map(draw);
  const batches = Array.from({ length: Math.ceil(rows.length / BATCH) }, (_, index) =>
    rows.slice(index * BATCH, (index + 1) * BATCH),
  );
  return batches.map((batch, index) => {
    const drawBatch = () => batch.map(draw);
    return html`<div class="batch">${index === 0 ? drawBatch() : behind(drawBatch)}</div>`;
  });
}

const behind = directive(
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
