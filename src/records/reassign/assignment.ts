/** The assignment of a record to somebody, and the parameters that send it. */
import type { Assignee } from '../../buildings/building.ts';
import type { Named } from '../../core/text/decode.ts';
import { NO_COMMENT, type Comment } from '../comments/comment-fields.ts';

/** How the new assignee is notified. */
export interface Channels {
  readonly email: boolean;
  readonly text: boolean;
  readonly fax: boolean;
}

export interface Assignment extends Comment {
  readonly assignee: Named;
  readonly channels: Channels;
}

export const SILENTLY: Channels = { email: false, text: false, fax: false };

/** The user's choices before they have made any; null stands for what is proposed. */
export const NOT_CHOSEN = {
  ...NO_COMMENT,
  assignee: null as string | null,
  /** The channels, by the name that stored drafts have for them. */
  ways: null as Channels | null,
};

/** The proposed channels: an e-mail to those who have an address. */
export function channelsTo({ canEmail }: Pick<Assignee, 'canEmail'>): Channels {
  return { ...SILENTLY, email: canEmail };
}

export function assignmentParameters({ assignee, comment, isInternal, channels }: Assignment) {
  return {
    fsbmt: 'submitReassignTask',
    prm_assign_to: assignee.id,
    comment,
    commentPMO: isInternal,
    ...Object.fromEntries(Object.entries(channels).filter(([, isChosen]) => isChosen)),
  } as const;
}
