/** The page for the comment when a work order is put on hold, or taken off it. */
import { render } from 'lit-html';
import type { FormValues } from '../../../core/queue/write.ts';
import { bindEvent, getDOM } from '../../../kit/controls/binding.ts';
import { readFormValues } from '../../../kit/controls/form-values.ts';
import { draft, type Draft } from '../../../kit/drafts.ts';
import { discardOnBack } from '../../../kit/leaving.ts';
import { goBackOne, type Visit } from '../../../kit/pages.ts';
import {
  commentFields,
  NO_COMMENT,
  takeComment,
  type Comment,
  type CommentDraft,
  type CommentRules,
} from '../../../records/comments/comment-fields.ts';
import markup from './add-comment-hold-page.html?raw';

export { markup };

declare module '../../../kit/pages.ts' {
  interface Pages {
    pageAddCommentHold: {
      readonly title: string;
      readonly draftKey: string;
      readonly rules: CommentRules;
    };
  }
  interface Answers {
    pageAddCommentHold: Comment & {
      readonly formValues: FormValues;
      /** The draft, which stays until the calling section has saved it. */
      readonly typed: Draft<CommentDraft>;
    };
  }
}

const IDS = {
  quickReply: 'ddQuickReply2',
  quickReplyHolder: 'ddQuickReply2Holder',
  text: 'txtStatusComment',
  isInternal: 'chkStatusKeepInternal',
  isInternalHolder: 'statusKeepInternalWrap',
};

export async function pageAddCommentHoldShown({
  args: { title, draftKey, rules },
  answer,
  signal,
}: Visit<'pageAddCommentHold'>): Promise<void> {
  getDOM('addCommentPageForHoldTitle').textContent = title;
  getDOM('lblAddCommentForHoldPageAction').textContent = title;
  bindEvent('btnBackFromAddCommentForHoldPage', 'click', goBackOne);
  const [fields, action] = [getDOM('holdFields'), getDOM('btnAddCommentForHoldPageAction')];

  const typed = await draft(draftKey, NO_COMMENT, signal);
  const draw = () => void render(commentFields(IDS, typed, rules, draw), fields);
  draw();
  discardOnBack(typed, signal);
  bindEvent(action, 'click', async () => {
    const comment = await takeComment(IDS, typed.value, rules);
    if (comment) await answer({ ...comment, formValues: readFormValues(fields), typed });
  });
}
