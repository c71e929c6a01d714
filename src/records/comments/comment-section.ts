/** The section where the user comments on a record. */
import { html, nothing } from 'lit-html';
import { tap } from '../../kit/controls/binding.ts';
import { draft } from '../../kit/drafts.ts';
import type { Editor, SectionProps } from '../editor/section.ts';
import type { Editable, Write } from '../save.ts';
import {
  commentFields,
  NO_COMMENT,
  takeComment,
  type Comment,
  type CommentDraft,
  type CommentRules,
} from './comment-fields.ts';

interface Commented<T extends Editable, K> {
  readonly section: string;
  /** The last part of the ids of its fields. */
  readonly suffix: string;
  /** Undefined where no comment is offered. */
  readonly rulesFor: (props: SectionProps<T, K>) => CommentRules | undefined;
  readonly write: (comment: Comment, record: T) => Write<T>;
}

export function commentSection<T extends Editable, K>({
  section,
  suffix,
  rulesFor,
  write,
}: Commented<T, K>) {
  const ids = {
    quickReply: `ddQuickReplyAddComment${suffix}`,
    quickReplyHolder: `ddQuickReplyAddCommentHolder${suffix}`,
    text: `txtCommentAddComment${suffix}`,
    isInternal: `chkStatusKeepInternalAddComment${suffix}`,
    isInternalHolder: `statusKeepInternalAddCommentWrap${suffix}`,
  };

  return async ({ draftKey, signal, saveTyped, redraw }: Editor<T>) => {
    const typed = await draft(`${draftKey}_comment`, NO_COMMENT, signal);
    const startsOpen = typed.isUnsaved;

    async function add(record: T, rules: CommentRules): Promise<void> {
      const toWrite = async (entered: CommentDraft) => {
        const comment = await takeComment(ids, entered, rules);
        return comment && write(comment, record);
      };
      await saveTyped(section, typed, toWrite, 'Comment saved');
    }

    return (props: SectionProps<T, K>) => {
      const rules = rulesFor(props);
      if (!rules) return nothing;
      return html`<details id=${section} ?open=${startsOpen}>
        <summary><h2>Add Comment</h2></summary>
        <div class="fields">
          ${commentFields(ids, typed, rules, redraw)}
          <button
            id="btnAddCommentAddComment${suffix}"
            @click=${tap(() => add(props.record, rules))}
          >
            <span id="lblAddCommentAddComment${suffix}">Add Comment</span>
          </button>
        </div>
      </details>`;
    };
  };
}
