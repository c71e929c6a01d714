/** The sections of a dynamic inspection with their progress. A tap opens a section's questions. */
import { html, nothing, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { sayFloor } from '../../../buildings/place.ts';
import { STRINGS } from '../../../core/strings/strings.ts';
import { getDOM, tap } from '../../../kit/controls/binding.ts';
import { ask, type OpenPage } from '../../../kit/pages.ts';
import { icon } from '../../../kit/views/icons.ts';
import { progress } from '../../../kit/views/states.ts';
import { watch } from '../../../records/watch.ts';
import type { Inspection, Section } from '../../inspection.ts';
import { inspections } from '../../repository.ts';
import { groupsOf, type Group } from './section-groups.ts';
import markup from './section-status-page.html?raw';

export { markup };

declare module '../../../kit/pages.ts' {
  interface Pages {
    pageSectionStatus: { readonly id: string };
  }
  interface Answers {
    pageSectionStatus: 'completed';
  }
}

/** Drawn once, not at each visit: the floors that were open still are when the user comes back. */
export function pageSectionStatusLoaded({
  args,
  answer,
  signal,
}: OpenPage<'pageSectionStatus'>): void {
  const { id } = args;
  const holder = getDOM('inspSectionStatus');
  const source = { keys: [inspections.key(id)], read: () => inspections.read(id) };

  const row = ({ sectionId, section, sectionComplete, savedQuestions, allQuestions }: Section) => {
    async function open(): Promise<void> {
      if (await ask('pageSectionEdit', { id, sectionId })) await answer('completed');
    }
    return html`<li>
      <button class="row more" @click=${tap(open)}>
        ${mark(sectionComplete)}
        <span class="row-what"
          ><span class="row-title">${section || STRINGS.UNCATEGORIZED}</span></span
        >
        <span>${savedQuestions} of ${allQuestions}</span>
      </button>
    </li>`;
  };

  const group = ({ name, sections, complete }: Group) =>
    html`<details>
      <summary>
        ${mark(complete === sections.length)}
        <h2>${sayFloor(name) || STRINGS.UNCATEGORIZED}</h2>
        <span>${complete} of ${sections.length}</span>
      </summary>
      <ul class="rows">
        ${repeat(sections, ({ sectionId }) => sectionId, row)}
      </ul>
    </details>`;

  function draw(inspection: Inspection | undefined): void {
    // If the inspection is removed from the device, the list stays. Opening a section then says why.
    if (!inspection) return;
    const groups = groupsOf(inspection.sections);
    const complete = groups.filter((one) => one.complete === one.sections.length);
    render(
      html`<div>${progress('Completed', complete.length, groups.length)}</div>
        ${repeat(groups, (one) => one.id, group)}`,
      holder,
    );
  }
  void watch(source, draw, signal);
}

const mark = (isComplete: boolean) => (isComplete ? icon('check', 'Complete') : nothing);
