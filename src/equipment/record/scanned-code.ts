/** A code that was scanned and belongs to nothing yet: it can be added to this equipment. */
import { html, nothing } from 'lit-html';
import { STRINGS } from '../../core/strings/strings.ts';
import { tap } from '../../kit/controls/binding.ts';
import { say } from '../../kit/news.ts';
import { fact } from '../../kit/views/facts.ts';
import { addCode } from '../changes.ts';
import { equipmentCodes } from '../repository.ts';
import type { MakeSection, Props } from './section.ts';

export interface Waiting {
  /** '' for none. */
  code: string;
}

export const scannedCode =
  (waiting: Waiting): MakeSection =>
  async ({ redraw }) => {
    // It may have been added to another one since.
    if (waiting.code && (await equipmentCodes.find(waiting.code))) waiting.code = '';

    async function add({ record: equipment }: Props): Promise<void> {
      await addCode(equipment, waiting.code);
      waiting.code = '';
      redraw();
      say(STRINGS.QR_ADDED);
    }
    return (props) =>
      waiting.code
        ? html`<section id="equipment-record-qr-code-section" class="fields">
            <dl class="facts">
              ${fact('LAST SCANNED QR CODE', waiting.code, 'equipment-record-code-number')}
            </dl>
            <button id="btnAddQRCode2" class="main" @click=${tap(() => add(props))}>
              Add This Code to Equipment Record
            </button>
          </section>`
        : nothing;
  };
