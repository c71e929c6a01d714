/** The form of a new work order on a page of its own. */
import { getDOM } from '../../kit/controls/binding.ts';
import type { OpenPage } from '../../kit/pages.ts';
import '../../records/new-work-order.ts';
import { newWorkOrderForm } from './new-work-order-form.ts';
import markup from './wo-create-page.html?raw';

export { markup };

export async function pageWOCreateLoaded({
  args,
  answer,
  signal,
}: OpenPage<'pageWOCreate'>): Promise<void> {
  const host = { content: getDOM('pageWOCreateContent'), create: getDOM('btnCreateNewWO') };
  await newWorkOrderForm(host, args, answer, signal);
}
