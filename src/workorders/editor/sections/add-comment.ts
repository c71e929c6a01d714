import { html, nothing } from 'lit-html';
import { tap } from '../../../kit/controls/binding.ts';
import { draft } from '../../../kit/drafts.ts';
import { say } from '../../../kit/news.ts';
import { addComment } from '../changes.ts';
import { commentFields, NO_COMMENT, takeComment } from '../comments/comment-fields.ts';
import { offersOf } from '../offers.ts';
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

  async function add(scene: Scene): Promise<void> {
    const taken = typed.value;
    const comment = await takeComment(taken, scene, true);
    if (!comment || !(await save(addComment(comment, scene.order), [typed.removal]))) return;
    await typed.discard(taken);
    redraw();
    say('Comment saved');
  }

  return (scene: Scene) => {
    if (!offersOf(scene.order, scene.session).comment) return nothing;
    return html`<details id="liAddCommentWOEdit" ?open=${startsOpen}>
      <summary><h3>Add Comment</h3></summary>
      <div class="fields">
        ${commentFields(IDS, typed, scene, true)}
        <button id="btnAddCommentAddComment" @click=${tap(() => add(scene))}>
          <span id="lblAddCommentAddComment">Add Comment</span>
        </button>
      </div>
    </details>`;
  };
}
