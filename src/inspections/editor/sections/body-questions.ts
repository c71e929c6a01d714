/**
 * The questions of a classic inspection, section by section. One section is open at a time: before another
 * opens, the user is asked whether to save the answers.
 */
import { html, nothing } from 'lit-html';
import { ref } from 'lit-html/directives/ref.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { STRINGS } from '../../../core/strings/strings.ts';
import { tap } from '../../../kit/controls/binding.ts';
import { createAccordian, type Accordion } from '../../../kit/controls/sections.ts';
import { icon } from '../../../kit/views/icons.ts';
import type { Answering } from '../../answering/answering.ts';
import { progressOf } from '../../answering/checks.ts';
import { sectionFields } from '../../answering/fields.ts';
import { GENERAL, type AskedSection } from '../../answering/sections.ts';
import { isOpen } from '../../inspection.ts';
import { offersOf } from '../offers.ts';
import type { Editor, Props } from '../section.ts';

const idOf = ({ id }: AskedSection) => `liInspQuestionsSection_${id}`;

export async function bodyQuestions(editor: Editor, answers: Answering) {
  const { redraw } = editor;
  const { typed } = answers;
  const fields = await sectionFields(editor);
  let props: Props;
  /** The id of the open section; at first one with unsaved answers. */
  let open = typed.initialDrafts.find((id) => id !== GENERAL);
  /** The open section as last drawn. If the office removes it, what was typed there can still be read. */
  let drawn: AskedSection | undefined;

  const sections = () => props.asked.slice(1);
  const isGone = ({ id }: AskedSection) => sections().every((one) => one.id !== id);
  const shown = () => [
    ...sections(),
    ...(drawn && drawn.id === open && isGone(drawn) ? [drawn] : []),
  ];
  const find = (id: string | undefined) => sections().find((one) => one.id === id);

  const accordion: Accordion = {
    before({ dataset }) {
      const leaving = dataset['section'] === undefined ? undefined : find(open);
      return !leaving || answers.settle(props.record, leaving);
    },
    toggled(element) {
      const id = element.dataset['section'];
      if (id === undefined || element.open === (id === open)) return;
      open = element.open ? id : undefined;
      redraw();
      if (element.open) element.scrollIntoView();
    },
  };

  async function saveSection(section: AskedSection): Promise<void> {
    await answers.save(props.record, [props.asked[0]!, section], () => {
      open = undefined;
      // The section is about to close: its heading gets the focus, since the next section follows there.
      const closing = document.getElementById(idOf(section));
      closing?.scrollIntoView();
      closing?.querySelector('summary')?.focus({ preventScroll: true });
    });
  }

  async function complete(): Promise<void> {
    const lead = (id: string) => {
      open = id;
      redraw();
    };
    const shown = [GENERAL, plain()?.id ?? open ?? ''];
    if (await answers.complete(props, { shown, lead })) await editor.leave();
  }

  function questionsIn(section: AskedSection): unknown {
    const entered = typed.in(section.id);
    return entered ? fields(props, section, entered) : nothing;
  }

  const goneQuestions = (section: AskedSection) =>
    html`<p class="fault" role="alert">${icon('warning')}${STRINGS.SECTION_GONE}</p>
      <fieldset class="fields" disabled>${questionsIn(section)}</fieldset>`;

  const passAll = () =>
    html`<button
      id="btnInspSavePassAll"
      @click=${tap(() => answers.passAll(props.record, sections()))}
    >
      Pass All
    </button>`;

  function draw(section: AskedSection): unknown {
    const { id, name } = section;
    const isShown = id === open;
    if (isShown) drawn = section;
    const { savedQuestions, allQuestions, sectionComplete } = progressOf(section.asked);
    return html`<details id=${idOf(section)} data-section=${id} .open=${isShown}>
      <summary>
        ${sectionComplete ? icon('check', 'Complete') : nothing}
        <h3>${name || STRINGS.UNCATEGORIZED}</h3>
        <span>${savedQuestions} of ${allQuestions}</span>
      </summary>
      ${
        isShown
          ? html`<div class="fields questions">
              ${isGone(section) ? goneQuestions(section) : questionsIn(section)}
              ${
                isOpen(props.record) && !isGone(section)
                  ? html`<div class="pair">
                      ${props.record.isEquipmentInspection ? passAll() : nothing}
                      <button id="saveInspSection_${id}" @click=${tap(() => saveSection(section))}>
                        Save Section
                      </button>
                    </div>`
                  : nothing
              }
            </div>`
          : nothing
      }
    </details>`;
  }

  /** The sections under their parents, such as suites under their floor, if they have any. */
  function grouped(listed: readonly AskedSection[]): unknown {
    return [...Map.groupBy(listed, ({ parentId }) => parentId)].map(([parentId, inside]) => {
      const rows = repeat(inside, ({ id }) => id, draw);
      if (!parentId) return rows;
      const complete = inside.filter(({ asked }) => progressOf(asked).sectionComplete).length;
      return html`<details id="liInspParentQuestionsSection_${parentId}" open>
        <summary>
          ${complete === inside.length ? icon('check', 'Complete') : nothing}
          <h2>${inside[0]!.parentName || STRINGS.UNCATEGORIZED}</h2>
          <span>${complete} of ${inside.length}</span>
        </summary>
        <div class="sections">${rows}</div>
      </details>`;
    });
  }

  /** The only section, if it has no name: it is shown without a heading. */
  function plain(): AskedSection | undefined {
    const [only, another] = shown();
    return another || only?.name || only?.parentId ? undefined : only;
  }

  return {
    content(latest: Props) {
      props = latest;
      const only = plain();
      return html`<details id="liInspQuestions" open>
        <summary><h2>Questions</h2></summary>
        <div
          id="inspQuestionsList"
          class=${only ? 'fields questions' : 'sections'}
          ${ref((list) => list && createAccordian(list as HTMLElement, accordion))}
        >
          ${only ? questionsIn(only) : grouped(shown())}
        </div>
      </details>`;
    },
    next(latest: Props) {
      props = latest;
      if (!offersOf(latest).close) return nothing;
      const only = plain();
      return html`${
          only
            ? html`<button id="btnInspSaveComment" @click=${tap(() => saveSection(only))}>
                Save
              </button>`
            : nothing
        }<button id="btnInspSaveCommentAndComplete" class="main" @click=${tap(complete)}>
          Complete Inspection
        </button>`;
    },
  };
}
