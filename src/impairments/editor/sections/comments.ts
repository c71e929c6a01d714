/** The comments on an impairment, with a field to add one. */
import { html } from 'lit-html';
import { touchesKind } from '../../../core/queue/touched-parts.ts';
import { STRINGS } from '../../../core/strings/strings.ts';
import { tap } from '../../../kit/controls/binding.ts';
import { textField } from '../../../kit/controls/fields.ts';
import { draft } from '../../../kit/drafts.ts';
import { historyLines } from '../../../records/editor/history-section.ts';
import { addComment } from '../changes.ts';
import type { Editor, Props } from '../section.ts';

const LONGEST = 4000;

export async function comments({ draftKey, signal, saveTyped }: Editor) {
  const typed = await draft(`${draftKey}_comment`, { text: '' }, signal);

  const toWrite = ({ text }: { readonly text: string }) =>
    text.trim() ? addComment(text) : { text: STRINGS.ENTER_COMMENT, field: 'txtCommentImpEdit' };

  return (props: Props) =>
    html`<details id="liImpEditComment" open>
      <summary><h2>Comments</h2></summary>
      <div class="fields" id="divAddCommentImpEdit">
        ${textField({
          id: 'txtCommentImpEdit',
          label: 'COMMENT',
          value: typed.value.text,
          change: (text) => typed.change({ text }),
          lines: 3,
          longest: LONGEST,
        })}
        <button
          id="btnAddComment2ImpEdit"
          @click=${tap(() => saveTyped('divAddCommentImpEdit', typed, toWrite, 'Comment saved'))}
        >
          Add Comment
        </button>
      </div>
      ${historyLines('commentsListOnImpEditPage', props.record.comments, {
        isUnsent: props.isUnsent,
        refused: props.refused.filter(({ write }) => touchesKind('comment', write)),
      })}
    </details>`;
}
