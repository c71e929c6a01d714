/** The page of the time card, where each day of a week is filled in. */
import { render } from 'lit-html';
import { getDOM } from '../../kit/controls/binding.ts';
import { draft } from '../../kit/drafts.ts';
import { holdBack, holdElsewhere } from '../../kit/leaving.ts';
import { onMinute } from '../../kit/minutes.ts';
import { currentPage, type OpenPage } from '../../kit/pages.ts';
import { isDialogOpen, isIdle } from '../../kit/idle.ts';
import { Fetching } from '../../records/list/fetching.ts';
import { Unsent } from '../../records/unsent.ts';
import { watch } from '../../records/watch.ts';
import { keepFresh } from '../../sync/engine/fresh.ts';
import { renewTimeCard } from '../loaders.ts';
import { timeCard } from '../repository.ts';
import { Calendar, NOTHING } from './calendar.ts';
import { dayActions, dayView } from './day-view.ts';
import markup from './time-cards-page.html?raw';
import './time-cards-page.css';
import { weekView } from './week-view.ts';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageTimeCards: void;
  }
}

interface Host {
  readonly content: HTMLElement;
  readonly actions: HTMLElement;
  readonly spinner: HTMLElement;
}

export function pageTimeCardsLoaded({ signal }: OpenPage<'pageTimeCards'>): void {
  const host = {
    content: getDOM('calendarTCrd'),
    actions: getDOM('timeDetailsSection2'),
    spinner: getDOM('tCardLoading'),
  };
  void showCalendar(host, signal);
}

async function showCalendar({ content, actions, spinner }: Host, signal: AbortSignal) {
  const calendar = new Calendar(await draft('timecard', NOTHING, signal), draw);
  const fetching = new Fetching({ noun: 'time cards', renew: renewTimeCard }, draw);
  const unsent = new Unsent();

  function draw(): void {
    if (signal.aborted) return;
    const isLoaded = calendar.card !== undefined;
    spinner.hidden = !isLoaded || !fetching.isUnderWay;
    actions.hidden = !isLoaded;
    if (!isLoaded) {
      render(fetching.state, content);
      return;
    }
    render([weekView(calendar, unsent), dayView(calendar, unsent)], content);
    render(dayActions(calendar), actions);
  }

  const mayLeave = () => calendar.mayLeave();
  holdBack(() => currentPage() !== 'pageTimeCards' || mayLeave(), signal);
  holdElsewhere(mayLeave, signal);
  unsent.follow(draw, signal);
  onMinute(() => {
    // Not while the user types, answers a question, or is on a page above this one.
    if (isIdle() && !isDialogOpen() && currentPage() === 'pageTimeCards') calendar.goToToday();
  }, signal);
  await watch(timeCard, (card) => calendar.update(card), signal);
  await keepFresh(fetching.renew, signal);
}
