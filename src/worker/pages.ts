/** The client's open pages, and what the worker asks or tells them. Other pages of the host are ignored. */
import { idleLock } from '../idle-lock.ts';

declare const self: ServiceWorkerGlobalScope;

const PAGE = new URL('./', self.registration.scope).href;
const IDLE_LOCK = idleLock(self.registration.scope);
/** How long a page has to answer, in milliseconds. */
const PATIENCE = 1000;

/** Without `index.html`, query and hash, so that all addresses of the client's page are the same. */
export function addressOf(url: string): string {
  return url.replace(/(index\.html)?([?#].*)?$/, '');
}

/** The page that was used last comes first. */
export async function openPages(): Promise<readonly WindowClient[]> {
  const windows = await self.clients.matchAll({ type: 'window', includeUncontrolled: true });
  return windows.filter(({ url }) => addressOf(url) === PAGE);
}

/** Has an open page write a problem to the error log. */
export async function report(trouble: string): Promise<void> {
  const [page] = await openPages();
  page?.postMessage({ trouble });
}

/** Whether all these pages can be loaded again without losing anything. */
export async function areIdle(pages: readonly WindowClient[]): Promise<boolean> {
  const answers = await Promise.all(pages.map(isIdle));
  const { held = [] } = await navigator.locks.query();
  const frozen = held.filter(({ name }) => name === IDLE_LOCK);
  return answers.filter((answer) => !answer).length <= frozen.length;
}

/** A page that the browser has frozen doesn't answer: false. */
function isIdle(page: WindowClient): Promise<boolean> {
  const { port1, port2 } = new MessageChannel();
  return new Promise((resolve) => {
    port1.onmessage = ({ data }) => resolve(data === true);
    setTimeout(resolve, PATIENCE, false);
    page.postMessage({}, [port2]);
  });
}
