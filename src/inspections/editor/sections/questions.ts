/**
 * The questions of an inspection. A classic one asks them here. A dynamic one has a button that leads to its
 * sections; after the first time it says "Continue".
 */
import { html, nothing } from 'lit-html';
import { tap } from '../../../kit/controls/binding.ts';
import { ask } from '../../../kit/pages.ts';
import { rememberStart } from '../../started.ts';
import { offersOf } from '../offers.ts';
import type { Answering } from '../../answering/answering.ts';
import type { Editor, Props } from '../section.ts';
import { bodyQuestions } from './body-questions.ts';

export async function questions(editor: Editor, answers: Answering) {
  const asked = await bodyQuestions(editor, answers);

  async function openSections({ record: inspection }: Props): Promise<void> {
    await rememberStart(inspection);
    const isCompleted = await ask('pageSectionStatus', { id: inspection.serviceRequestId });
    if (isCompleted) await editor.leave();
  }

  return {
    content(props: Props) {
      if (!offersOf(props).questions) return nothing;
      const { isDynamicInspection, sections } = props.record;
      if (!isDynamicInspection) return asked.content(props);
      return sections.length > 0 ? nothing : html`<p id="noQuestionsText">No Questions</p>`;
    },
    next(props: Props) {
      if (!offersOf(props).questions) return nothing;
      const { isDynamicInspection, sections } = props.record;
      if (!isDynamicInspection) return asked.next(props);
      if (sections.length === 0) return nothing;
      return html`<button
        id="btnStartStopInsp"
        class="main"
        @click=${tap(() => openSections(props))}
      >
        ${props.isStarted ? 'Continue Inspection' : 'Start Inspection'}
      </button>`;
    },
  };
}
