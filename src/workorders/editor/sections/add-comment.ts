import { html, nothing } from 'lit-html';
import { tap } from '../../../kit/controls/binding.ts';
import { draft } from '../../../kit/drafts.ts';
import { say } from '../../../kit/news.ts';
import { addComment } from '../changes.ts';
import {
  commentFields,
  NO_COMMENT,
  takeComment,
} from '../../../records/comments/comment-fields.ts';
import { commentRules, offersOf } from '../offers.ts';
import type { Editor, Scene } from '../section.ts';

const IDS = {
  quickReply: 'ddQuickReplyAddComment',
  quickReplyHolder: 'ddQuickReplyAddCommentHolder',
  text: 'txtCommentAddComment',
  isInternal: 'chkStatusKeepInternalAddComment',
  isInternalHolder: 'statusKeepInternalAddCommentWrap',
};

export async function commentSection({ draftKey, signal, save, redraw }: Editor) {
  const typed = await draft(`${draftKey}_comment`, NO_COMMENT, signal);
  const startsOpen = typed.isUnsaved;

  async function add({ record, session, building }: Scene): Promise<void> {
    const taken = typed.value;
    const comment = await takeComment(taken, commentRules(record, session, building));
    if (!comment) return;
    await save(addComment(comment, record), [typed.removal]);
    await typed.discard(taken);
    redraw();
    say('Comment saved');
  }

  return (scene: Scene) => {
    const { record, session, building } = scene;
    if (!offersOf(scene).comment) return nothing;
    return html`<details id="liAddCommentWOEdit" ?open=${startsOpen}>
      <summary><h3>Add Comment</h3></summary>
      <div class="fields">
        ${commentFields(IDS, typed, commentRules(record, session, building))}
        <button id="btnAddCommentAddComment" @click=${tap(() => add(scene))}>
          <span id="lblAddCommentAddComment">Add Comment</span>
        </button>
      </div>
    </details>`;
  };
}
