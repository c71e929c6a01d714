/**
 * The section of a record's screen that asks questions. They can be answered at any time, and have a button
 * of their own to save them.
 */
import { html, nothing } from 'lit-html';
import { tap } from '../kit/controls/binding.ts';
import { draft } from '../kit/drafts.ts';
import type { Editor, SectionProps } from '../records/editor/section.ts';
import type { Editable, Write } from '../records/save.ts';
import { draftFields, answersInWords, takeAnswers } from './answer-fields.ts';
import type { Answers, Question } from './question.ts';

interface Ids {
  readonly section: string;
  readonly fields: string;
  readonly save: string;
}

interface Asked<T extends Editable, K> {
  readonly heading: string;
  /** The last part of the draft's key. */
  readonly name: string;
  /** If there are none, the section isn't shown. */
  readonly questions: (props: SectionProps<T, K>) => readonly Question[];
  /** Whether it is folded at first, unless it has unsaved answers. */
  readonly startsClosed?: boolean;
  /** Whether the user may answer; if not, they see the answers as text. */
  readonly mayAnswer: (props: SectionProps<T, K>) => boolean;
  readonly write: (record: T, answers: Answers) => Write<T>;
}

export function formSection<T extends Editable, K>(
  ids: Ids,
  { heading, name, startsClosed = false, questions, mayAnswer, write }: Asked<T, K>,
) {
  return async ({ draftKey, signal, saveTyped }: Editor<T>) => {
    const entered = await draft<Answers>(`${draftKey}_${name}`, {}, signal);
    const startsOpen = !startsClosed || entered.isUnsaved;

    async function saveAnswers(props: SectionProps<T, K>): Promise<void> {
      const toWrite = async (typed: Answers) => {
        const answers = await takeAnswers(questions(props), typed);
        return answers && write(props.record, answers);
      };
      await saveTyped(ids.fields, entered, toWrite, `${heading} saved`);
    }

    return (props: SectionProps<T, K>) => {
      const asked = questions(props);
      if (asked.length === 0) return nothing;
      return html`<details id=${ids.section} ?open=${startsOpen}>
        <summary><h2>${heading}</h2></summary>
        ${
          mayAnswer(props)
            ? html`<div class="fields" id=${ids.fields}>
                ${draftFields(asked, entered)}
                <button id=${ids.save} @click=${tap(() => saveAnswers(props))}>Save</button>
              </div>`
            : html`<div id=${ids.fields}>${answersInWords(asked)}</div>`
        }
      </details>`;
    };
  };
}
