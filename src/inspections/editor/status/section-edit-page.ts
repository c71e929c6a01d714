/** The questions of one section. */
import { render } from 'lit-html';
import { STRINGS } from '../../../core/strings/strings.ts';
import { answersInWords } from '../../../forms/answer-fields.ts';
import { questionsOf } from '../../../forms/custom-questions.ts';
import { getDOM } from '../../../kit/controls/binding.ts';
import type { Visit } from '../../../kit/pages.ts';
import { unavailable } from '../../../kit/views/states.ts';
import { watch } from '../../../records/watch.ts';
import { sectionQuestions } from '../../repository.ts';
import markup from './section-edit-page.html?raw';

export { markup };

declare module '../../../kit/pages.ts' {
  interface Pages {
    /** The inspection and its section. */
    pageSectionEdit: { readonly id: string; readonly sectionId: string };
  }
}

export async function pageSectionEditShown({ args, signal }: Visit<'pageSectionEdit'>) {
  const { id, sectionId } = args;
  const place = getDOM('inspSectionQuestionsList');
  const source = {
    keys: [sectionQuestions.key(id, sectionId)],
    read: () => sectionQuestions.read(id, sectionId),
  };
  await watch(
    source,
    (section) =>
      render(
        section
          ? answersInWords(questionsOf(section.sectionQuestions))
          : unavailable({ title: STRINGS.SECTION_NOT_LOADED }),
        place,
      ),
    signal,
  );
}
