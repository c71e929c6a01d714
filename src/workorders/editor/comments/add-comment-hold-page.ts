/** Where the user says why a work order is put on hold, or what there is to say when it goes on. */
import { nothing, render } from 'lit-html';
import { bindEvent, getDOM } from '../../../kit/controls/binding.ts';
import { draft } from '../../../kit/drafts.ts';
import { say } from '../../../kit/news.ts';
import { goBackOne, holdBack, type Visit } from '../../../kit/pages.ts';
import markup from './add-comment-hold-page.html?raw';
import { putOnHold, resolveHold } from '../changes.ts';
import { commentFields, NO_COMMENT, takeComment } from './comment-fields.ts';
import { askedHold } from './hold.ts';

export { markup };

const MODES = {
  hold: { title: 'Put on Hold', isRequired: true, change: putOnHold, done: 'Put on hold' },
  resolve: { title: 'Resolve Hold', isRequired: false, change: resolveHold, done: 'Hold resolved' },
};

const IDS = {
  quickReply: 'ddQuickReply2',
  quickReplyHolder: 'ddQuickReply2Holder',
  text: 'txtStatusComment',
  isInternal: 'chkStatusKeepInternal',
  isInternalHolder: 'statusKeepInternalWrap',
};

export function pageAddCommentHoldLoaded(): void {
  bindEvent('btnBackFromAddCommentForHoldPage', 'click', goBackOne);
}

export async function pageAddCommentHoldShown({ signal }: Visit): Promise<void> {
  const { mode, scene, editor, isCritical } = askedHold();
  const { title, isRequired, change, done } = MODES[mode];
  // Nothing of the last time, not even for a moment.
  render(nothing, getDOM('holdFields'));
  getDOM('addCommentPageForHoldTitle').textContent = title;
  getDOM('lblAddCommentForHoldPageAction').textContent = title;

  const typed = await draft(`${editor.draftKey}_${mode}`, NO_COMMENT, signal);
  render(commentFields(IDS, typed, scene, isRequired), getDOM('holdFields'));
  // Who cancels doesn't want the text either.
  holdBack(async () => {
    await typed.discard();
    return true;
  }, signal);

  bindEvent('btnAddCommentForHoldPageAction', 'click', async () => {
    const comment = await takeComment(typed.value, scene, isRequired);
    if (!comment || !(await editor.save(change(comment, isCritical), [typed.removal]))) return;
    say(done);
    if (!signal.aborted) await goBackOne();
  });
}
