/** The client's pages that are open; others of the same host are none of its business. */
declare const self: ServiceWorkerGlobalScope;

const PAGE = new URL('./', self.registration.scope).href;
/** A page of an earlier version takes all it hears for notifications. One like this does nothing there. */
const NO_NOTIFICATION = { wasTapped: true, isClickable: false };
/** How long a page has to answer, in milliseconds. */
const PATIENCE = 1000;

/** The address of the client's page without what else stands in it, of any other address the whole. */
export function addressOf(url: string): string {
  return url.replace(/(index\.html)?([?#].*)?$/, '');
}

/** The one that was used last comes first. */
export async function openPages(): Promise<readonly WindowClient[]> {
  const windows = await self.clients.matchAll({ type: 'window', includeUncontrolled: true });
  return windows.filter(({ url }) => addressOf(url) === PAGE);
}

/** Has a page write down what the support should know of. */
export async function report(trouble: string): Promise<void> {
  const [page] = await openPages();
  page?.postMessage({ ...NO_NOTIFICATION, trouble });
}

/** Whether a fresh start would spoil nothing there. A frozen page can't say so. */
export function isIdle(page: WindowClient): Promise<boolean> {
  const { port1, port2 } = new MessageChannel();
  return new Promise((resolve) => {
    port1.onmessage = ({ data }) => resolve(data === true);
    setTimeout(resolve, PATIENCE, false);
    page.postMessage(NO_NOTIFICATION, [port2]);
  });
}
