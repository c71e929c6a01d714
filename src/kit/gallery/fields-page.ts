import { render } from 'lit-html';
import { getDOM } from '../controls/binding.ts';
import { choice } from '../controls/choice.ts';
import { duration } from '../controls/duration.ts';
import { localText } from '../controls/moments.ts';
import markup from './fields-page.html?raw';

export { markup };

declare module '../pages.ts' {
  interface Pages {
    pageFields: void;
  }
}

export function pageFieldsLoaded(): void {
  drawChoices();
  const start = new Date(2026, 7, 15, 9, 5);
  for (const id of ['txtGalleryDate', 'txtGalleryTime', 'txtGalleryStart']) {
    const field = getDOM(id, HTMLInputElement);
    field.value = localText(start, field.type);
  }
  drawDuration(95);
}

const ISSUES = [
  { name: '-- Select --', category: '' },
  { name: 'Lamp out', category: 'Lighting' },
  { name: 'Leak', category: 'Plumbing' },
];
const TENANTS = Array.from({ length: 2000 }, (_, number) => ({ name: `Tenant ${number + 1}` }));

function drawChoices(issue = ISSUES[0], tenant = TENANTS[0]): void {
  render(
    [
      choice({
        id: 'ddGalleryIssue',
        label: 'Issue type',
        rows: ISSUES,
        chosen: issue,
        groupOf: ({ category }) => category,
        choose: (chosen) => drawChoices(chosen, tenant),
      }),
      choice({
        id: 'ddGalleryTenant',
        label: 'Tenant',
        rows: TENANTS,
        chosen: tenant,
        choose: (chosen) => drawChoices(issue, chosen),
      }),
    ],
    getDOM('galleryChoices'),
  );
}

function drawDuration(minutes: number | undefined): void {
  render(
    duration({ id: 'txtGallerySpent', label: 'Time spent', minutes, change: drawDuration }),
    getDOM('galleryDuration'),
  );
}
