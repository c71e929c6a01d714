import { html, render } from 'lit-html';
import { getDOM } from '../controls/binding.ts';
import { choice } from '../controls/choice.ts';
import { duration } from '../controls/duration.ts';
import { dateField, textField, tick } from '../controls/fields.ts';
import { localText } from '../controls/moments.ts';
import { blocker, sayNone } from '../views/missing-data.ts';
import markup from './fields-page.html?raw';

export { markup };

declare module '../pages.ts' {
  interface Pages {
    pageFields: void;
  }
}

export function pageFieldsLoaded(): void {
  drawTexts();
  drawChoices();
  const start = new Date(2026, 7, 15, 9, 5);
  for (const id of ['txtGalleryDate', 'txtGalleryTime', 'txtGalleryStart']) {
    const field = getDOM(id, HTMLInputElement);
    field.value = localText(start, field.type);
  }
  drawDuration(95);
}

const TYPED = { phone: '(555) 010-0142', cost: '120.50', due: '08/15/2026', isTicked: true };

function drawTexts(typed = TYPED): void {
  const { phone, cost, due, isTicked } = typed;
  const change = (fields: Partial<typeof TYPED>) => drawTexts({ ...typed, ...fields });
  render(
    html`<div class="pair">
        ${textField({
          id: 'txtGalleryPhone',
          label: 'Phone',
          value: phone,
          change: (text) => change({ phone: text }),
          keyboard: 'tel',
        })}
        ${textField({
          id: 'txtGalleryCost',
          label: 'Cost',
          value: cost,
          change: (text) => change({ cost: text }),
          keyboard: 'decimal',
          isRequired: true,
        })}
      </div>
      ${dateField({
        id: 'txtGalleryDue',
        label: 'Due',
        value: due,
        change: (text) => change({ due: text }),
      })}
      ${tick({
        id: 'chkGalleryTick',
        label: 'Call first',
        isTicked,
        change: (now) => change({ isTicked: now }),
      })}
      ${blocker(sayNone('tenant', 'contacts'))}`,
    getDOM('galleryTexts'),
  );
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
