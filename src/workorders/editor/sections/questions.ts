/** What is asked about a work order: by the server's form for it, and by the organization for its type. */
import { questionsOf } from '../../../forms/custom-questions.ts';
import { formSection } from '../../../forms/form-section.ts';
import { questionsOf as fieldsOf } from '../../../forms/work-order-form.ts';
import { answerForm, answerQuestions } from '../changes.ts';
import { offersOf } from '../offers.ts';
import type { MakeSection, Scene } from '../section.ts';

export const formData: MakeSection = formSection(
  { section: 'liForm', fields: 'formFields', save: 'btnSaveForm' },
  {
    heading: 'Form Data',
    name: 'form',
    questions: (scene: Scene) => (offersOf(scene).form ? fieldsOf(scene.record.formData) : []),
    mayAnswer: (scene) => scene.record.formData.editable && offersOf(scene).answers,
    write: answerForm,
  },
);

export const customQuestions: MakeSection = formSection(
  {
    section: 'liWOCustomQuestions',
    fields: 'woCustomQuestions',
    save: 'btnSaveCustomQuestionsWo',
  },
  {
    heading: 'Additional Information',
    name: 'questions',
    questions: ({ record }: Scene) => questionsOf(record.questions),
    mayAnswer: (scene) => offersOf(scene).answers,
    write: answerQuestions,
  },
);
