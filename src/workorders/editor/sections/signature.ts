/** The button for the signature of somebody on site, if the type of issue allows one. */
import { html, nothing } from 'lit-html';
import { flag } from '../../../core/text/decode.ts';
import { tap } from '../../../kit/controls/binding.ts';
import { badge } from '../../../kit/views/rows.ts';
import { icon } from '../../../kit/views/icons.ts';
import type { Props } from '../section.ts';
import { sign } from '../signature/sign.ts';

export function signature({ record: order, building }: Props) {
  const issueType = building?.issueTypes.find(({ id }) => id === order.categoryIssueId);
  // Without the building it isn't known whether a signature is allowed: then it is offered.
  if (building && !issueType?.mobileAllowSignature) return nothing;
  const isSigned = order.documents.some((document) => flag(document['isSignature']));

  return html`<div id="signatureColumnWOEdit">
    <button id="btnAddWOSignature" @click=${tap(() => sign(order))}>
      ${icon('sign')} Add Signature
    </button>
    ${
      isSigned
        ? html`<span id="woSignatureTick">
            ${badge({ label: 'Signed', icon: 'check', tone: 'good' })}
          </span>`
        : nothing
    }
  </div>`;
}
