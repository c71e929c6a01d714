/** What a field asks for, marked where it must be filled in. */
import { html, nothing } from 'lit-html';

export interface Captioned {
  readonly id: string;
  readonly label: unknown;
  /** Its label is a question of the organization's, drawn as it was written. */
  readonly isQuestion?: boolean | undefined;
  /** The label is only for those who listen. */
  readonly isLabelHidden?: boolean | undefined;
  readonly isRequired?: boolean | undefined;
  /** What has to be known to fill it in. */
  readonly note?: unknown;
}

export const caption = ({ id, label, isQuestion, isLabelHidden, isRequired, note }: Captioned) =>
  html`<span class=${isLabelHidden ? 'unseen' : nothing} id="${id}Label">
    <span class="name ${isQuestion ? 'asked' : ''}">${label}</span>${
      isRequired
        ? html`&nbsp;<span class="required" id="${id}RequiredAsterisk" aria-hidden="true">*</span>`
        : nothing
    }${note ?? nothing}
  </span>`;
