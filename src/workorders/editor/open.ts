/** The way to a work order, from wherever it is asked for. */
import { currentPage, jumpTo, pagesBelow, transition } from '../../kit/pages.ts';

let opened = '';

/** By its id or the placeholder under which a phone created it. */
export function openWorkOrder(id: string): Promise<boolean> {
  opened = id;
  return currentPage() === 'pageWOEdit'
    ? jumpTo(...pagesBelow(), 'pageWOEdit')
    : transition('pageWOEdit');
}

export function openedId(): string {
  return opened;
}
