/**
 * The tabs at the bottom: one tap to the most important pages, from almost everywhere. A page without tabs
 * says so in its markup: `<header data-tabs="none">`.
 */
import { html, nothing, render } from 'lit-html';
import { tap } from './controls/binding.ts';
import { pageRoom, tabBar } from './frame.ts';
import {
  backTo,
  currentPage,
  mayGoElsewhere,
  onTransition,
  pagesBelow,
  transition,
  replacePage,
  type PageId,
  type Pages,
} from './pages.ts';
import { icon, type IconName } from './views/icons.ts';

type PageWithoutArguments = { [Id in PageId]: Pages[Id] extends void ? Id : never }[PageId];

interface Tab {
  readonly id: string;
  readonly page: PageWithoutArguments;
  readonly label: string;
  readonly icon: IconName;
  /** The id of the element that shows how much waits there; `setCount` sets the number. */
  readonly countId?: string;
}

let tabs: readonly Tab[] = [];
const counts = new Map<string, number>();
let isCollapsed = false;

/** Sets the tabs, the home page first. */
export function registerTabs(...registered: readonly Tab[]): void {
  tabs = registered;
  draw();
}

/** A count of 0 isn't shown. */
export function setCount(countId: string, count: number): void {
  counts.set(countId, count);
  draw();
}

/**
 * Shows a tab's page, in place of another tab's page if that is on screen. If the page is on the trail
 * already, goes back to it. So Home, which is the first page, drops all others.
 */
async function open({ page }: Tab): Promise<boolean> {
  if (!(await mayGoElsewhere())) return false;
  if (pagesBelow().includes(page)) return backTo(page);
  const isOnTab = tabs.slice(1).some((tab) => tab.page === currentPage());
  return isOnTab && page !== currentPage() ? replacePage(page) : transition(page);
}

function draw(): void {
  const page = currentPage();
  const isWithout = pageRoom.querySelector('[data-tabs="none"]') !== null;
  tabBar.hidden = tabs.length === 0 || !page || isWithout;
  tabBar.classList.toggle('hiddenMenu', isCollapsed);
  // The styles leave room for the tabs.
  document.body.dataset['tabs'] = tabBar.hidden ? 'none' : isCollapsed ? 'away' : 'there';
  render(
    html`<button
        id="mainTileMenuSelector"
        class="plain"
        aria-label="Tabs"
        aria-expanded=${!isCollapsed}
        aria-controls="mainTileMenuNav"
        @click=${collapse}
      ></button>
      <div id="mainTileMenuNav" ?hidden=${isCollapsed}>
        ${tabs.map(
          (tab) =>
            html`<button
              id=${tab.id}
              class="tab"
              aria-current=${tab.page === page ? 'page' : nothing}
              @click=${tap(() => open(tab))}
            >
              ${icon(tab.icon)}
              <span>${tab.label}</span>
              ${tab.countId ? html`<span class="count" id=${tab.countId}>${counts.get(tab.countId) || nothing}</span>` : nothing}
            </button>`,
        )}
      </div>`,
    tabBar,
  );
}

function collapse(): void {
  isCollapsed = !isCollapsed;
  draw();
}

tabBar.setAttribute('aria-label', 'Main');
tabBar.hidden = true;
onTransition(draw);
