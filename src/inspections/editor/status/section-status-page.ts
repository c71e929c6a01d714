/** How far each section of a dynamic inspection is, and the way to its questions. */
import { html, nothing, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { tap } from '../../../kit/controls/binding.ts';
import { getDOM } from '../../../kit/controls/binding.ts';
import { transition, type Place } from '../../../kit/pages.ts';
import { icon } from '../../../kit/views/icons.ts';
import { watch } from '../../../records/watch.ts';
import type { Section } from '../../inspection.ts';
import { inspections } from '../../repository.ts';
import { groupsOf, type Group } from './groups.ts';
import markup from './section-status-page.html?raw';

export { markup };

declare module '../../../kit/pages.ts' {
  interface Pages {
    pageSectionStatus: { readonly id: string };
  }
}

/** Floors stay open for whoever comes back from one of their suites. */
export function pageSectionStatusLoaded({ args, signal }: Place<'pageSectionStatus'>): void {
  const { id } = args;
  const place = getDOM('inspSectionStatus');
  const source = { keys: [inspections.key(id)], read: () => inspections.read(id) };

  const row = ({ sectionId, section, sectionComplete, savedQuestions, allQuestions }: Section) =>
    html`<li>
      <button
        class="row more"
        @click=${tap(() => transition('pageSectionEdit', { id, sectionId }))}
      >
        <span class="row-what"
          ><span class="row-title">${mark(sectionComplete)} ${section}</span></span
        >
        <span>${savedQuestions} of ${allQuestions}</span>
      </button>
    </li>`;

  const floor = ({ name, sections, complete }: Group) =>
    html`<details>
      <summary>
        ${mark(complete === sections.length)}
        <h3>${name}</h3>
        <span>${complete} of ${sections.length}</span>
      </summary>
      <ul class="rows">
        ${repeat(sections, ({ sectionId }) => sectionId, row)}
      </ul>
    </details>`;

  void watch(
    source,
    (inspection) => {
      const groups = groupsOf(inspection?.sections ?? []);
      const complete = groups.filter((group) => group.complete === group.sections.length);
      render(
        html`<p>${complete.length} of ${groups.length} Completed</p>
          <div class="sections">${repeat(groups, (group) => group.id, floor)}</div>`,
        place,
      );
    },
    signal,
  );
}

const mark = (isComplete: boolean) => (isComplete ? icon('check', 'Complete') : nothing);
