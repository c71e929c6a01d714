/** Two sections with questions: the work order's own form, and the organization's questions for its type. */
import { questionsOf } from '../../../forms/custom-questions.ts';
import { formSection } from '../../../forms/form-section.ts';
import { questionsOf as fieldsOf } from '../../../forms/work-order-form.ts';
import { answerForm, answerQuestions } from '../changes.ts';
import { offersOf } from '../offers.ts';
import type { MakeSection, Props } from '../section.ts';

export const formData: MakeSection = formSection(
  { section: 'liForm', fields: 'formFields', save: 'btnSaveForm' },
  {
    heading: 'Form Data',
    name: 'form',
    questions: (props: Props) => (offersOf(props).form ? fieldsOf(props.record.formData) : []),
    mayAnswer: (props) => props.record.formData.editable && offersOf(props).answers,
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
    questions: ({ record }: Props) => questionsOf(record.questions),
    mayAnswer: (props) => offersOf(props).answers,
    write: answerQuestions,
  },
);
