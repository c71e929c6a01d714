/** A text that people have written. Of a long one only the beginning is shown, until a tap. */
import { html, nothing } from 'lit-html';
import { AsyncDirective, directive } from 'lit-html/async-directive.js';
import { beginningOf } from '../../core/text/beginning.ts';

/** Stays open or closed for as long as it is on screen. */
export const longText = directive(
  class extends AsyncDirective {
    #isOpen = false;

    render(text: string, id?: string): unknown {
      const beginning = beginningOf(text);
      const toggle = () => {
        this.#isOpen = !this.#isOpen;
        this.setValue(this.render(text, id));
      };
      return html`<p class="lines" id=${id ?? nothing}>${this.#isOpen ? text : beginning}</p>
        ${
          beginning === text
            ? nothing
            : html`<button class="plain unfold" aria-expanded=${this.#isOpen} @click=${toggle}>
                ${this.#isOpen ? 'Show Less' : 'Show All'}
              </button>`
        }`;
    }
  },
);
