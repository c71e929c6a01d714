import { commentSection } from '../../../records/comments/comment-section.ts';
import { addComment } from '../changes.ts';
import { commentRules, offersOf } from '../offers.ts';
import type { MakeSection } from '../section.ts';

export const comments: MakeSection = commentSection({
  section: 'liAddCommentWOEdit',
  suffix: '',
  rulesFor(props) {
    const { record, session, building } = props;
    return offersOf(props).comment ? commentRules(record, session, building) : undefined;
  },
  write: addComment,
});
