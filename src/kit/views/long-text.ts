/** A text as people have written it: of a long one the beginning, and the rest on a tap. */
import { html, nothing } from 'lit-html';
import { AsyncDirective, directive } from 'lit-html/async-directive.js';
import { beginningOf } from '../../core/text/beginning.ts';

/** It stays as the user has it for as long as it is on screen. */
export const longText = directive(
  class extends AsyncDirective {
    #isWhole = false;

    render(text: string, id?: string): unknown {
      const beginning = beginningOf(text);
      const toggle = () => {
        this.#isWhole = !this.#isWhole;
        this.setValue(this.render(text, id));
      };
      return html`<p class="lines" id=${id ?? nothing}>${this.#isWhole ? text : beginning}</p>
        ${
          beginning === text
            ? nothing
            : html`<button class="plain unfold" aria-expanded=${this.#isWhole} @click=${toggle}>
                ${this.#isWhole ? 'Show Less' : 'Show All'}
              </button>`
        }`;
    }
  },
);
