/**
 * Lets a screen react when its sections are opened or closed. A section is a `<details id="liHistory">` with
 * its heading in the `<summary>`.
 */
import { attempt } from '../failures.ts';
import { busy, getDOM } from './binding.ts';

export interface Accordion {
  /**
   * Called before the user opens or closes a section, and may ask them something. With false it stays as it
   * is.
   */
  readonly before?: (section: HTMLDetailsElement) => boolean | Promise<boolean>;
  /** Called after a section was opened or closed, by the user or the program: fills or empties its body. */
  readonly toggled?: (section: HTMLDetailsElement) => void;
}

const accordions = new WeakMap<EventTarget, Accordion>();

/** Applies to all sections within the list, including those that are drawn later. */
export function createAccordian(list: string | HTMLElement, accordion: Accordion): void {
  const element = getDOM(list);
  if (!accordions.has(element)) {
    element.addEventListener('click', (event) => void attempt(() => ask(event)));
    // `toggle` events don't bubble, but can be captured.
    element.addEventListener('toggle', notify, true);
  }
  accordions.set(element, accordion);
}

/** Opens or closes one section without asking. */
export function setLi(section: string | HTMLDetailsElement, open: boolean): void {
  getDOM(section, HTMLDetailsElement).open = open;
}

async function ask(event: MouseEvent): Promise<void> {
  const before = accordions.get(event.currentTarget!)?.before;
  const summary = (event.target as Element).closest('summary');
  if (!before || !summary) return;
  event.preventDefault();
  const section = summary.parentElement as HTMLDetailsElement;
  await busy(summary, async () => {
    if (await before(section)) section.open = !section.open;
  });
}

function notify({ currentTarget, target }: Event): void {
  accordions.get(currentTarget!)?.toggled?.(target as HTMLDetailsElement);
}
