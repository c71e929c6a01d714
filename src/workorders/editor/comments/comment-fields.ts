/** The fields of a comment: a quick reply where there are any, the text, and whether the tenant may read it. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { nalert } from '../../../core/strings/alerts.ts';
import type { Draft } from '../../../kit/drafts.ts';
import type { Comment } from '../changes.ts';
import { composeComment, faultIn, LONGEST_COMMENT } from './comment-rules.ts';
import { quickReplies } from '../offers.ts';
import type { Scene } from '../section.ts';

export interface CommentDraft {
  readonly quickReply: string;
  readonly text: string;
  /** Null while it is as the building wants it. */
  readonly isInternal: boolean | null;
}

export const NO_COMMENT: CommentDraft = { quickReply: '', text: '', isInternal: null };

/** The ids of the fields and of what holds them. */
interface Ids {
  readonly quickReply: string;
  readonly quickReplyHolder: string;
  readonly text: string;
  readonly isInternal: string;
  readonly isInternalHolder: string;
}

export function commentFields(
  ids: Ids,
  draft: Draft<CommentDraft>,
  { order, session, building }: Scene,
  isRequired: boolean,
): TemplateResult {
  const { quickReply, text, isInternal } = draft.value;
  const replies = quickReplies(order, session, building);
  const keepInternal = building?.keepInternal;
  const usual = keepInternal?.default ?? false;
  const valueOf = (event: Event) => (event.target as HTMLInputElement).value;
  return html`
    ${
      replies.length > 0
        ? html`<label class="field" id=${ids.quickReplyHolder}>
            QUICK REPLY
            <select
              id=${ids.quickReply}
              @change=${(event: Event) => draft.change({ quickReply: valueOf(event) })}
            >
              <option value="" .selected=${live(!quickReply)}>Select Quick Reply (Optional)</option>
              ${replies.map(
                (reply) =>
                  html`<option value=${reply} .selected=${live(reply === quickReply)}>
                    ${reply}
                  </option>`,
              )}
            </select>
          </label>`
        : nothing
    }
    <label class="field">
      <span>
        COMMENT
        ${
          isRequired
            ? html`<span class="required" id="${ids.text}RequiredAsterisk" aria-hidden="true"
                >*</span
              >`
            : nothing
        }
      </span>
      <textarea
        id=${ids.text}
        maxlength=${LONGEST_COMMENT}
        placeholder="Enter comment here"
        aria-required=${isRequired}
        .value=${live(text)}
        @input=${(event: Event) => draft.change({ text: valueOf(event) })}
      ></textarea>
    </label>
    ${
      keepInternal?.supported
        ? html`<label class="tick" id=${ids.isInternalHolder}>
            <input
              type="checkbox"
              id=${ids.isInternal}
              .checked=${live(isInternal ?? usual)}
              @change=${({ target }: Event) => {
                const { checked } = target as HTMLInputElement;
                draft.change({ isInternal: checked === usual ? null : checked });
              }}
            />
            Keep comment internal
          </label>`
        : nothing
    }
  `;
}

/** The comment as it is sent; undefined when the user has to mend something first, and was told what. */
export async function takeComment(
  { quickReply, text, isInternal }: CommentDraft,
  { order, session, building }: Scene,
  isRequired: boolean,
): Promise<Comment | undefined> {
  const replies = quickReplies(order, session, building);
  // One that is no longer offered isn't shown either.
  const typed = { quickReply: replies.includes(quickReply) ? quickReply : '', text };
  const fault = faultIn(typed, isRequired);
  if (fault) {
    await nalert(fault);
    return undefined;
  }
  return {
    comment: composeComment(typed, replies.length > 0),
    isInternal: isInternal ?? building?.keepInternal.default ?? false,
  };
}
