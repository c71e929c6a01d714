/** The questions that are asked about an inspection as a whole: they stand in its Details. */
import { html, nothing } from 'lit-html';
import { answersInWords } from '../../../forms/answer-fields.ts';
import { questionsOf } from '../../../forms/custom-questions.ts';
import type { Editor, Scene } from '../section.ts';

type MakeHeaderQuestions = (editor: Editor) => Promise<(scene: Scene) => unknown>;

export const headerQuestions: MakeHeaderQuestions = async () => {
  return ({ record: { headerQuestions: asked } }) =>
    asked.length === 0
      ? nothing
      : html`<div id="inspDetailsQuestions">${answersInWords(questionsOf(asked))}</div>`;
};
