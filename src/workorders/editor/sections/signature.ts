/** The signature of somebody on site, where the type of issue allows or wants one. */
import { html, nothing } from 'lit-html';
import { flag } from '../../../core/text/decode.ts';
import { tap } from '../../../kit/controls/binding.ts';
import { say } from '../../../kit/news.ts';
import { ask } from '../../../kit/pages.ts';
import { badge } from '../../../kit/views/rows.ts';
import { icon } from '../../../kit/views/icons.ts';
import { addSignature } from '../changes.ts';
import type { Editor, Scene } from '../section.ts';

export function signature({ save }: Editor) {
  return ({ record: order, building }: Scene) => {
    const issueType = building?.issueTypes.find(({ id }) => id === order.categoryIssueId);
    if (!issueType?.mobileAllowSignature) return nothing;
    const isSigned = order.documents.some((document) => flag(document['isSignature']));

    async function sign(): Promise<void> {
      const signed = await ask('pageAddSignature', { title: order.buildingName });
      if (!signed) return;
      await save(addSignature(signed, order));
      say('Signature saved');
    }
    return html`<div id="signatureColumnWOEdit">
      <button id="btnAddWOSignature" @click=${tap(sign)}>${icon('sign')} Add Signature</button>
      ${
        isSigned
          ? html`<span id="woSignatureTick">
              ${badge({ label: 'Signed', icon: 'check', tone: 'good' })}
            </span>`
          : nothing
      }
    </div>`;
  };
}
