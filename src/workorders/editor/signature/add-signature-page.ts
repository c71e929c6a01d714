/** The page where somebody on site signs for the work. */
import { html, render } from 'lit-html';
import type { FormValues } from '../../../core/queue/write.ts';
import { agrees, agreesToLose, nalert } from '../../../kit/dialogs.ts';
import { STRINGS } from '../../../core/strings/strings.ts';
import { bindEvent, getDOM } from '../../../kit/controls/binding.ts';
import { readFormValues } from '../../../kit/controls/form-values.ts';
import { showFault } from '../../../kit/controls/fault.ts';
import { holdBack, holdElsewhere } from '../../../kit/leaving.ts';
import { currentPage, type OpenPage } from '../../../kit/pages.ts';
import markup from './add-signature-page.html?raw';
import { signaturePad } from './signature-pad.ts';
import './add-signature-page.css';

export { markup };

export interface Signature {
  /** A PNG picture in Base64. */
  readonly png: string;
  readonly firstName: string;
  readonly lastName: string;
  /** The typed names with the labels of their fields. */
  readonly formValues: FormValues;
}

declare module '../../../kit/pages.ts' {
  interface Pages {
    pageAddSignature: {
      readonly title: string;
      /** Where in the building. */
      readonly place: string;
      /** Saves the signature. It stays on screen until that is done, since whoever signed may be gone. */
      readonly keep: (signature: Signature) => Promise<void>;
    };
  }
  interface Answers {
    pageAddSignature: void;
  }
}

export function pageAddSignatureLoaded({
  page,
  args: { title, place, keep },
  answer,
  signal,
}: OpenPage<'pageAddSignature'>): void {
  render(html`${title}<small>${place}</small>`, getDOM('addSigTitle'));
  const [clear, first, last] = [
    getDOM('btnClearSignature', HTMLButtonElement),
    getDOM('txtSigFirstName', HTMLInputElement),
    getDOM('txtSigLastName', HTMLInputElement),
  ];
  const showClear = () => {
    clear.disabled = pad.isEmpty();
  };
  const pad = signaturePad(page.querySelector('canvas')!, showClear, signal);
  bindEvent(clear, 'click', pad.clear);
  let isSaving = false;
  async function mayLeave(): Promise<boolean> {
    if (pad.isEmpty()) return true;
    if (isSaving) return false;
    return agreesToLose(STRINGS.PREV_DATA_LOST, STRINGS.CANCEL_YES_BUTTONS);
  }
  // On many phones a stroke from the edge of the screen means Back.
  holdBack(() => currentPage() !== 'pageAddSignature' || mayLeave(), signal);
  holdElsewhere(mayLeave, signal);
  bindEvent('btnSaveSignature', 'click', async () => {
    const [firstName, lastName] = [first.value, last.value];
    if (pad.isEmpty()) {
      const name = `${firstName.trim()} ${lastName.trim()}`;
      if (!firstName.trim() || !lastName.trim()) return nalert(STRINGS.SIGNATURE_IS_REQUIRED);
      // Not everybody can draw a signature: the typed name can be written instead.
      const question = `${STRINGS.SIGNATURE_IS_REQUIRED}\nWrite “${name}” there instead?`;
      if (!(await agrees(question, STRINGS.CANCEL_WRITE_BUTTONS))) return undefined;
      pad.write(name);
    }
    if (!firstName.trim())
      return showFault({ text: STRINGS.FIRSTNAME_IS_REQUIRED, field: first.id });
    if (!lastName.trim()) return showFault({ text: STRINGS.LASTNAME_IS_REQUIRED, field: last.id });
    isSaving = true;
    const formValues = readFormValues(page);
    await keep({ png: pad.png(), firstName, lastName, formValues }).finally(
      () => (isSaving = false),
    );
    await answer();
  });
}
