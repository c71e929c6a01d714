import { commentSection } from '../../../records/comments/comment-section.ts';
import { addComment } from '../changes.ts';
import { commentRules, offersOf } from '../offers.ts';
import type { MakeSection } from '../section.ts';

export const comments: MakeSection = commentSection({
  section: 'liAddCommentWOEdit',
  suffix: '',
  rulesFor(scene) {
    const { record, session, building } = scene;
    return offersOf(scene).comment ? commentRules(record, session, building) : undefined;
  },
  write: addComment,
});
