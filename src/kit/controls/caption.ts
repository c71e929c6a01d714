/** The label of a field, with an asterisk if the field is required. */
import { html, nothing } from 'lit-html';

export interface Captioned {
  readonly id: string;
  readonly label: unknown;
  /** The label is a question that the organization has written: it is not put in capitals. */
  readonly isQuestion?: boolean | undefined;
  /** The label is only for screen readers. */
  readonly isLabelHidden?: boolean | undefined;
  readonly isRequired?: boolean | undefined;
  /** A remark beside the label, such as "(Optional)". */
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
