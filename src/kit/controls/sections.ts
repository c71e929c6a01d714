/**
 * Collapsible sections. The platform opens and closes them (`<details id="liHistory">` with its
 * heading in the `<summary>`); here is what a screen may want to say about it.
 */
import { attempt } from '../failures.ts';
import { busy, getDOM } from './binding.ts';

export interface Accordion {
  /** Asked when the user opens or closes a section, and may ask them in turn: false leaves it as it is. */
  readonly before?: (section: HTMLDetailsElement) => boolean | Promise<boolean>;
  /** Told once a section is open or closed, whoever did it: fills its body, or empties it. */
  readonly toggled?: (section: HTMLDetailsElement) => void;
}

const accordions = new WeakMap<EventTarget, Accordion>();

/** Says what holds for all sections within the list, those that are drawn later included. */
export function createAccordian(list: string | HTMLElement, accordion: Accordion): void {
  const element = getDOM(list);
  if (!accordions.has(element)) {
    element.addEventListener('click', (event) => void attempt(() => ask(event)));
    // Toggling doesn't bubble, but it can be seen on its way down.
    element.addEventListener('toggle', tell, true);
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

function tell({ currentTarget, target }: Event): void {
  accordions.get(currentTarget!)?.toggled?.(target as HTMLDetailsElement);
}
