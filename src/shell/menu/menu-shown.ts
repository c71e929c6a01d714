import { currentPage, onTransition } from '../../kit/pages.ts';

/** Resolves once the user has reached the main menu; never if they log out before. */
export function menuShown(stay: AbortSignal): Promise<void> {
  if (currentPage() === 'pageMenu') return Promise.resolve();
  return new Promise((resolve) => {
    const shown = new AbortController();
    onTransition(
      (page) => {
        if (page !== 'pageMenu') return;
        shown.abort();
        resolve();
      },
      AbortSignal.any([stay, shown.signal]),
    );
  });
}
