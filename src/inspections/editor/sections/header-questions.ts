/** The questions about an inspection as a whole, shown in its Details. */
import { html, nothing } from 'lit-html';
import { tap } from '../../../kit/controls/binding.ts';
import type { Answering } from '../../answering/answering.ts';
import { sectionFields } from '../../answering/fields.ts';
import { isOpen } from '../../inspection.ts';
import type { Editor, Props } from '../section.ts';

export async function headerQuestions(editor: Editor, { typed, save }: Answering) {
  const fields = await sectionFields(editor);
  return (props: Props) => {
    const { record, asked } = props;
    const [general] = asked;
    const entered = general && typed.in(general.id);
    if (!entered || general.asked.length === 0) return nothing;
    return html`<div class="fields" id="inspDetailsQuestions">
        ${fields(props, general, entered)}
      </div>
      ${
        isOpen(record)
          ? html`<button id="btnSaveHeaderQuestions" @click=${tap(() => save(record, [general]))}>
              Save
            </button>`
          : nothing
      }`;
  };
}
