import { html, render } from 'lit-html';
import { getDOM } from '../controls/binding.ts';
import { transition } from '../pages.ts';
import { icon, ICONS, type IconName } from '../views/icons.ts';
import { row } from '../views/rows.ts';
import markup from './rows-page.html?raw';

export { markup };

declare module '../pages.ts' {
  interface Pages {
    pageRows: void;
  }
}

export function pageRowsLoaded(): void {
  render(icon('add'), getDOM('btnRowsNew'));
  const open = () => transition('pageSections');
  render(
    [
      row({
        title: 'Water leak',
        lines: ['One Harbor Square', '1200 / 12:Kitchen', 'Larkin & Moss LLP'],
        when: ['08/15/2026', '09:05 AM'],
        badges: [
          { label: 'Critical', icon: 'flag', tone: 'bad' },
          { label: 'New', icon: 'info' },
          { label: 'Respond overdue 5 h', icon: 'alarm', tone: 'bad' },
        ],
        isCritical: true,
        open,
      }),
      row({
        title: 'Air conditioning too cold, meeting room on the courtyard side',
        lines: ['Riverside Exchange', '', 'Tessellate Analytics International Holdings'],
        when: ['08/14/2026', '04:40 PM'],
        badges: [
          { label: 'Timer running', icon: 'clock', tone: 'good' },
          { label: 'Waiting to be sent', icon: 'wait', tone: 'warn' },
        ],
        open,
      }),
      row({
        title: 'Lamp replacement',
        lines: ['One Harbor Square', '2:Lobby'],
        when: ['08/12/2026', '11:15 AM'],
        badges: [{ label: 'On hold', icon: 'hold' }],
        open,
      }),
      row({
        title: 'Key card',
        lines: ['One Harbor Square'],
        when: ['08/12/2026', '10:00 AM'],
        open,
      }),
    ],
    getDOM('rowsList'),
  );
  render(
    html`<li class="row">
      <span class="badges">
        ${(Object.keys(ICONS) as IconName[]).map(
          (name) => html`<span class="badge">${icon(name)} ${name}</span>`,
        )}
      </span>
    </li>`,
    getDOM('rowsIcons'),
  );
}
