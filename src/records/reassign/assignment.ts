/** A record given to somebody, as the server is told. */
import type { Assignee } from '../../buildings/building.ts';
import type { Named } from '../../core/text/decode.ts';
import { NO_COMMENT, type Comment } from '../comments/comment-fields.ts';

/** How the new assignee hears of it. */
export interface Ways {
  readonly email: boolean;
  readonly text: boolean;
  readonly fax: boolean;
}

export interface Assignment extends Comment {
  readonly assignee: Named;
  readonly ways: Ways;
}

export const SILENTLY: Ways = { email: false, text: false, fax: false };

/** What the user has chosen; null for what is as proposed. */
export const NOT_CHOSEN = {
  ...NO_COMMENT,
  assignee: null as string | null,
  ways: null as Ways | null,
};

/** An e-mail goes to those who have an address; the rest is the user's choice. */
export function waysTo({ canEmail }: Pick<Assignee, 'canEmail'>): Ways {
  return { ...SILENTLY, email: canEmail };
}

export function assignmentParameters({ assignee, comment, isInternal, ways }: Assignment) {
  return {
    fsbmt: 'submitReassignTask',
    prm_assign_to: assignee.id,
    comment,
    commentPMO: isInternal,
    ...Object.fromEntries(Object.entries(ways).filter(([, isChosen]) => isChosen)),
  } as const;
}
