import { render } from 'lit-html';
import { confirm, nalert } from '../dialogs.ts';
import { bindEvent, getDOM } from '../controls/binding.ts';
import { say, showSending } from '../news.ts';
import { empty, failed, loading, progress, unavailable } from '../views/states.ts';
import markup from './states-page.html?raw';

export { markup };

declare module '../pages.ts' {
  interface Pages {
    pageStates: void;
  }
}

export function pageStatesLoaded(): void {
  const retry = () => new Promise((resolve) => setTimeout(resolve, 1500));
  render(loading(), getDOM('galleryLoading'));
  render(empty({ title: 'None Found' }), getDOM('galleryEmpty'));
  render(
    unavailable({
      title: 'Network access required',
      text: 'This list has not been on this phone yet. It opens as soon as you are online.',
    }),
    getDOM('galleryUnavailable'),
  );
  render(
    failed({
      title: 'The list could not be loaded',
      text: 'Your work is safe on this phone.',
      action: { label: 'Try again', run: retry },
    }),
    getDOM('galleryFailed'),
  );
  render(progress('Buildings', 7, 12), getDOM('galleryProgress'));
  bindEvent('btnGallerySay', 'click', () => say('Comment saved on this phone'));
  let isOffline = false;
  bindEvent('btnGalleryOffline', 'click', () => {
    isOffline = !isOffline;
    showSending({ isOffline, waiting: isOffline ? 3 : 0 });
  });
  bindEvent('btnGalleryAlert', 'click', () =>
    nalert('Labor must be added before closing this work order.'),
  );
  bindEvent('btnGalleryAsk', 'click', () =>
    confirm('Your running clock will be paused.', ['Cancel', 'OK']),
  );
}
