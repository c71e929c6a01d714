/** What works only with a network: it says so before it is tapped, and when it is. */
import { nalert } from '../../core/strings/alerts.ts';
import { getIsOnline } from '../../core/requests/online.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { getDOM } from './binding.ts';

/** Runs the work when the server can be reached, else tells the user why not. */
export async function protectOnlineLink(work: () => unknown): Promise<void> {
  if (await getIsOnline()) await work();
  else await nalert(STRINGS.REQUIRES_NETWORK);
}

/** Shows whether the link can be used now. */
export async function colorOnlineLink(link: string | HTMLElement): Promise<void> {
  const element = getDOM(link);
  element.classList.toggle('offline', !(await getIsOnline()));
}
