/** What is shown below the field of a question: a scanned code, photos, linked work, and buttons. */
import { html, nothing } from 'lit-html';
import { STRINGS } from '../../core/strings/strings.ts';
import { captionOf } from '../../forms/answer-fields.ts';
import type { Answer } from '../../forms/question.ts';
import { tap } from '../../kit/controls/binding.ts';
import { caption } from '../../kit/controls/caption.ts';
import { icon } from '../../kit/views/icons.ts';
import { isPhoto, isScan, type Asked } from './asked.ts';
import { lacksPhoto, photoButtonOf, scanButtonOf } from './checks.ts';

interface Extras {
  readonly answer: Answer;
  /** The photos, already drawn. */
  readonly photos: unknown;
  /** The work orders and tasks created from the answer, already drawn. */
  readonly linked: unknown;
  /** The label of the button that creates work from the answer; undefined for none. */
  readonly offered: string | undefined;
  readonly scan: () => unknown;
  readonly takePhoto: () => unknown;
  readonly createWork: () => unknown;
}

export function questionExtras(
  asked: Asked,
  { answer, photos, linked, offered, scan, takePhoto, createWork }: Extras,
): unknown {
  const { question, shown } = asked;
  const { inputId: id } = question;
  const isLacking = lacksPhoto(asked, answer);
  const buttons = [
    isScan(question)
      ? html`<button id=${scanButtonOf(question)} @click=${tap(scan)}>
          ${icon('scan')}Scan Location Code
        </button>`
      : nothing,
    asked.photos
      ? html`<button
          id=${photoButtonOf(question)}
          class=${isLacking ? 'danger' : ''}
          aria-label="Add Photo"
          aria-describedby="${id}Label"
          @click=${tap(takePhoto)}
        >
          ${icon('camera')}
        </button>`
      : nothing,
    offered
      ? html`<button
          id="newWOInspSection_${id}"
          class="plain"
          aria-describedby="${id}Label"
          @click=${tap(createWork)}
        >
          ${offered}
        </button>`
      : nothing,
  ];
  return html`${
      isScan(question) || isPhoto(question)
        ? html`<p class="field">${caption(captionOf(shown))}</p>`
        : nothing
    }
    ${
      isScan(question) && answer.length > 0
        ? html`<p>
            <span id="prefixQr_${id}">Scanned code for:</span>
            <strong id=${id}>${answer.join(', ')}</strong>
          </p>`
        : nothing
    }
    ${photos}
    ${
      isLacking
        ? html`<p class="fault" id="warnM_${id}">${STRINGS.UPL_IMG_FOR_QUESTION}</p>`
        : nothing
    }
    ${linked}
    <div class="answer-buttons">${buttons}</div>`;
}
