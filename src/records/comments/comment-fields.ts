/** The fields of a comment: a quick reply if there are any, the text, and whether the tenant may read it. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { choice } from '../../kit/controls/choice.ts';
import { showFault } from '../../kit/controls/fault.ts';
import { textField, tick } from '../../kit/controls/fields.ts';
import type { Draft } from '../../kit/drafts.ts';
import { composeComment, faultIn, LONGEST_COMMENT } from './comment-rules.ts';

export interface CommentDraft {
  readonly quickReply: string;
  readonly text: string;
  /** Null for the building's default. */
  readonly isInternal: boolean | null;
}

export const NO_COMMENT: CommentDraft = { quickReply: '', text: '', isInternal: null };

/** The ids of the fields and of what holds them. */
export interface TextIds {
  readonly text: string;
  readonly isInternal: string;
  readonly isInternalHolder: string;
}

interface Ids extends TextIds {
  readonly quickReply: string;
  readonly quickReplyHolder: string;
}

/** What the organization and the building want of comments on this record. */
export interface CommentRules {
  /** Sentences to choose from. */
  readonly quickReplies: readonly string[];
  /** Whether comments can be hidden from the tenant, and whether they are by default. */
  readonly keepInternal: { readonly supported: boolean; readonly default: boolean };
  readonly isRequired: boolean;
}

/** A comment as it is sent. */
export interface Comment {
  readonly comment: string;
  /** Whether it is kept from the tenant. */
  readonly isInternal: boolean;
}

const NO_REPLY = 'Select Quick Reply (Optional)';

export function commentFields(
  ids: Ids,
  draft: Draft<CommentDraft>,
  rules: CommentRules,
  redraw: () => void,
): TemplateResult {
  const { quickReplies } = rules;
  return html`
    ${
      quickReplies.length > 0
        ? html`<div id=${ids.quickReplyHolder}>
            ${choice({
              id: ids.quickReply,
              label: 'QUICK REPLY',
              rows: ['', ...quickReplies],
              chosen: draft.value.quickReply,
              textOf: (reply) => reply || NO_REPLY,
              choose(reply) {
                draft.change({ quickReply: reply });
                redraw();
              },
            })}
          </div>`
        : nothing
    }
    ${textFields(ids, draft, rules)}
  `;
}

/** The same where there are no quick replies. */
export function textFields(
  ids: TextIds,
  draft: Pick<Draft<CommentDraft>, 'value' | 'change'>,
  { keepInternal, isRequired }: Omit<CommentRules, 'quickReplies'>,
): TemplateResult {
  const { text, isInternal } = draft.value;
  return html`
    ${textField({
      id: ids.text,
      label: 'COMMENT',
      isRequired,
      value: text,
      change: (typed) => draft.change({ text: typed }),
      longest: LONGEST_COMMENT,
      lines: 3,
      placeholder: 'Enter comment here',
    })}
    ${
      keepInternal.supported
        ? html`<div id=${ids.isInternalHolder}>
            ${tick({
              id: ids.isInternal,
              label: 'Keep comment internal',
              isTicked: isInternal ?? keepInternal.default,
              change: (isNow) =>
                draft.change({ isInternal: isNow }, { isInternal: keepInternal.default }),
            })}
          </div>`
        : nothing
    }
  `;
}

/** The comment as it is sent; undefined if it has a fault, which the user was shown. */
export async function takeComment(
  { text: field }: Pick<TextIds, 'text'>,
  { quickReply, text, isInternal }: CommentDraft,
  { quickReplies, keepInternal, isRequired }: CommentRules,
): Promise<Comment | undefined> {
  // A quick reply that is no longer offered isn't shown, either.
  const typed = { quickReply: quickReplies.includes(quickReply) ? quickReply : '', text };
  const fault = faultIn(typed, isRequired);
  if (fault) {
    await showFault({ text: fault, field });
    return undefined;
  }
  return {
    comment: composeComment(typed, quickReplies.length > 0),
    isInternal: isInternal ?? keepInternal.default,
  };
}
