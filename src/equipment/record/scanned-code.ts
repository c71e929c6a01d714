/** The section for a scanned code that isn't assigned to anything. It can be added to this equipment. */
import { html, nothing } from 'lit-html';
import { STRINGS } from '../../core/strings/strings.ts';
import { tap } from '../../kit/controls/binding.ts';
import { say } from '../../kit/news.ts';
import { fact } from '../../kit/views/facts.ts';
import { addCode } from '../changes.ts';
import { equipmentCodes } from '../repository.ts';
import type { MakeSection, Props } from './section.ts';

export interface ScannedCode {
  /** '' for none. */
  code: string;
}

export const scannedCode =
  (scanned: ScannedCode): MakeSection =>
  async ({ redraw }) => {
    // The code may have been assigned meanwhile.
    if (scanned.code && (await equipmentCodes.find(scanned.code))) scanned.code = '';

    async function add({ record: equipment }: Props): Promise<void> {
      await addCode(equipment, scanned.code);
      scanned.code = '';
      redraw();
      say(STRINGS.QR_ADDED);
    }
    return (props) =>
      scanned.code
        ? html`<section id="equipment-record-qr-code-section" class="fields">
            <dl class="facts">
              ${fact('LAST SCANNED QR CODE', scanned.code, 'equipment-record-code-number')}
            </dl>
            <button id="btnAddQRCode2" class="main" @click=${tap(() => add(props))}>
              Add This Code to Equipment Record
            </button>
          </section>`
        : nothing;
  };
