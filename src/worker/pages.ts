/** The client's pages that are open; others of the same host are none of its business. */
declare const self: ServiceWorkerGlobalScope;

const PAGE = new URL('./', self.registration.scope).href;

/** The address of the client's page without what else stands in it, of any other address the whole. */
export function addressOf(url: string): string {
  return url.replace(/(index\.html)?([?#].*)?$/, '');
}

/** The one that was used last comes first. */
export async function openPages(): Promise<readonly WindowClient[]> {
  const windows = await self.clients.matchAll({ type: 'window', includeUncontrolled: true });
  return windows.filter(({ url }) => addressOf(url) === PAGE);
}
