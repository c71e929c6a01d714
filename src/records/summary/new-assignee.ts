/** Whoever ends a record may have written its summary for a while: it can be somebody else's by then. */
import { getPMO } from '../../core/session/session.ts';
import { agrees } from '../../core/strings/alerts.ts';
import type { Named } from '../../core/text/decode.ts';
import { gone } from '../editor/notice.ts';

/**
 * `opened` is whose it was when the page of its end opened. What this answers takes whose it is now, undefined
 * once it has left the device, and asks about each new one once: false when the user would rather not end it.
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
