/** Asks before closing a record that was reassigned while the user was writing its summary. */
import { getPMO } from '../../core/session/session.ts';
import { agrees } from '../../kit/dialogs.ts';
import type { Named } from '../../core/text/decode.ts';
import { gone } from '../editor/notice.ts';

/**
 * `opened` is the assignee at the time when the summary was opened. Returns a function that takes the present
 * assignee, undefined if the record was removed from the device. It asks once about each new one; false if
 * the user doesn't want to close the record.
 */
export function askAboutNewAssignee(opened: Named, noun: string, verb: string) {
  let known: string | undefined = opened.id;
  return async (now: Named | undefined): Promise<boolean> => {
    if (now?.id !== known && now?.id !== getPMO().lprty) {
      const whose = now ? `${now.name.trim() || 'Nobody'} has this ${noun} now.` : gone(noun);
      const question = `${whose} Do you want to ${verb.toLowerCase()} it all the same?`;
      if (!(await agrees(question, ['Cancel', `${verb} Task`]))) return false;
    }
    known = now?.id;
    return true;
  };
}
