/** For links and buttons that need the network. They have the class `offline` while there is none. */
import { nalert } from '../dialogs.ts';
import { getIsOnline } from '../../core/requests/online.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { whileUserWaits } from '../turns.ts';

/** Runs the work when the server can be reached, else tells the user why not. */
export async function protectOnlineLink(work: () => unknown): Promise<void> {
  if (await whileUserWaits(() => getIsOnline())) await work();
  else await nalert(STRINGS.REQUIRES_NETWORK);
}
