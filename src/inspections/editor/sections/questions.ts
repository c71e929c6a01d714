/**
 * What is to be looked at. A classic inspection asks it here; a dynamic one leads to its sections, and
 * says from the first time on that the user goes on with them.
 */
import { html, nothing } from 'lit-html';
import { tap } from '../../../kit/controls/binding.ts';
import { ask } from '../../../kit/pages.ts';
import { start } from '../../started.ts';
import { offersOf } from '../offers.ts';
import type { Answering } from '../../answering/answering.ts';
import type { Editor, Scene } from '../section.ts';
import { bodyQuestions } from './body-questions.ts';

export async function questions(editor: Editor, answers: Answering) {
  const asked = await bodyQuestions(editor, answers);

  async function openSections({ record: inspection }: Scene): Promise<void> {
    await start(inspection);
    const over = await ask('pageSectionStatus', { id: inspection.serviceRequestId });
    if (over) await editor.leave();
  }

  return {
    content(scene: Scene) {
      if (!offersOf(scene).questions) return nothing;
      const { isDynamicInspection, sections } = scene.record;
      if (!isDynamicInspection) return asked.content(scene);
      return sections.length > 0 ? nothing : html`<p id="noQuestionsText">No Questions</p>`;
    },
    next(scene: Scene) {
      if (!offersOf(scene).questions) return nothing;
      const { isDynamicInspection, sections } = scene.record;
      if (!isDynamicInspection) return asked.next(scene);
      if (sections.length === 0) return nothing;
      return html`<button
        id="btnStartStopInsp"
        class="main"
        @click=${tap(() => openSections(scene))}
      >
        ${scene.isStarted ? 'Continue Inspection' : 'Start Inspection'}
      </button>`;
    },
  };
}
