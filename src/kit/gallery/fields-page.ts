import { render } from 'lit-html';
import { getDOM } from '../controls/binding.ts';
import { populateDropdown } from '../controls/dropdowns.ts';
import { duration } from '../controls/duration.ts';
import { setMoment } from '../controls/moments.ts';
import markup from './fields-page.html?raw';

export { markup };

export function pageFieldsLoaded(): void {
  populateDropdown({
    src: 'ddGalleryIssue',
    elements: [
      { id: 1, name: 'Lamp out', category: 'Lighting' },
      { id: 2, name: 'Leak', category: 'Plumbing' },
    ],
    groupBy: 'category',
    autoPrefix: true,
    topCategory: '-- Select --',
  });
  const start = new Date(2026, 7, 15, 9, 5);
  setMoment('txtGalleryDate', start);
  setMoment('txtGalleryTime', start);
  setMoment('txtGalleryStart', start);
  drawDuration(95);
}

function drawDuration(minutes: number | undefined): void {
  render(
    duration({ id: 'txtGallerySpent', label: 'Time spent', minutes, change: drawDuration }),
    getDOM('galleryDuration'),
  );
}
