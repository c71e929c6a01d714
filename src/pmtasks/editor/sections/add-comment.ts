import { commentSection } from '../../../records/comments/comment-section.ts';
import { addComment } from '../changes.ts';
import type { MakeSection } from '../section.ts';

const RULES = {
  quickReplies: [],
  keepInternal: { supported: false, default: false },
  isRequired: true,
};

export const comments: MakeSection = commentSection({
  section: 'liAddCommentPMEdit',
  suffix: 'PMEdit',
  rulesFor: () => RULES,
  write: ({ comment }) => addComment(comment),
});
