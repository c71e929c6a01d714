/** The questions of a classic inspection. They are there once the work clock has opened them. */
import { html, nothing } from 'lit-html';
import { answersInWords } from '../../../forms/answer-fields.ts';
import { questionsOf } from '../../../forms/custom-questions.ts';
import { gradually } from '../../../kit/views/gradually.ts';
import type { Editor, Scene } from '../section.ts';

interface BodyQuestions {
  readonly content: (scene: Scene) => unknown;
  /** Save and Complete, within reach of the thumb. */
  readonly next: (scene: Scene) => unknown;
}

export const bodyQuestions: (editor: Editor) => Promise<BodyQuestions> = async () => ({
  content: ({ record }) =>
    html`<details id="liInspQuestions" open>
      <summary><h3>Questions</h3></summary>
      <div id="inspQuestionsList">
        ${gradually(questionsOf(record.bodyQuestions), (question) => answersInWords([question]))}
      </div>
    </details>`,
  next: () => nothing,
});
