/** The fields for the type of issue. If the user chooses another type, its questions appear. */
import { html, nothing } from 'lit-html';
import type { Building } from '../../../buildings/building.ts';
import { agreesToLose } from '../../../kit/dialogs.ts';
import { STRINGS } from '../../../core/strings/strings.ts';
import { NO_CHOICE } from '../../../core/text/decode.ts';
import { showFault } from '../../../kit/controls/fault.ts';
import { draftFields, takeAnswers } from '../../../forms/answer-fields.ts';
import { questionsOf } from '../../../forms/custom-questions.ts';
import type { Answers } from '../../../forms/question.ts';
import { propose, templateOf, type Template } from '../../../forms/templates.ts';
import { draft } from '../../../kit/drafts.ts';
import { issueTypeChoices, type Type } from '../../issue-type-choices.ts';
import type { WorkOrder } from '../../work-order.ts';
import { putQuestions, saveDetails } from '../changes.ts';
import type { Editor, Props } from '../section.ts';

/** The chosen ids; null for those of the work order. */
const AS_SAVED = { category: null as string | null, issueType: null as string | null };

export async function issueTypeFields({ draftKey, signal, redraw }: Editor) {
  const [chosen, entered] = await Promise.all([
    draft(`${draftKey}_issueType`, AS_SAVED, signal),
    draft<Answers>(`${draftKey}_newQuestions`, {}, signal),
  ]);
  /** The questions of the chosen type. */
  let template: Template | undefined;

  async function findTemplate(): Promise<void> {
    const { issueType } = chosen.value;
    const found = issueType ? await templateOf(issueType) : undefined;
    if (issueType !== chosen.value.issueType) return;
    template = found?.onStatus === 'New' && found.questions.length > 0 ? found : undefined;
    redraw();
  }
  await findTemplate();

  async function choose(choice: typeof AS_SAVED): Promise<void> {
    chosen.change(choice);
    template = undefined;
    redraw();
    await findTemplate();
  }

  /** The chosen type; null if the order has it already, even if the office has changed it meanwhile. */
  function newType({ categoryIssueId }: WorkOrder): string | null {
    const { issueType } = chosen.value;
    return issueType === categoryIssueId ? null : issueType;
  }

  function fields({ record: order, building }: Props) {
    const types = typesOf(order, building);
    const type = types.find(({ id }) => id === (chosen.value.issueType ?? order.categoryIssueId));
    return [
      issueTypeChoices({ category: 'ddWOIssueTypeCategory', type: 'ddWOIssueType' }, types, {
        category: chosen.value.category ?? type?.categoryId,
        type,
        chooseCategory: (id) => choose({ category: id, issueType: NO_CHOICE.id }),
        chooseType: (id) =>
          choose({ category: null, issueType: id === order.categoryIssueId ? null : id }),
      }),
      template && newType(order)
        ? html`<h3>${STRINGS.ADDIT_INFO}</h3>
            ${draftFields(questionsOf(propose(template)), entered)}`
        : nothing,
    ];
  }

  /** The writes that save the type with the details; undefined if the user has to correct something first. */
  async function toWrites({ record: order, building }: Props, details: string) {
    const issueType = newType(order);
    if (issueType === null) return [saveDetails(details)];
    const type = typesOf(order, building).find(({ id }) => id === issueType);
    if (!type) {
      await showFault({ text: STRINGS.SELECT_ISSUE_TYPE, field: 'ddWOIssueType' });
      return undefined;
    }
    await findTemplate();
    const writes = [saveDetails(details, type)];
    if (template) {
      const answers = await takeAnswers(questionsOf(propose(template)), entered.value);
      if (!answers) return undefined;
      writes.push(putQuestions(template, type.id, answers));
    }
    const losesAnswers = order.formData.questions.length > 0 || order.questions.length > 0;
    const mayReplace = !losesAnswers || (await agreesToLose(STRINGS.PREV_DATA_LOST));
    return mayReplace ? writes : undefined;
  }

  return {
    fields,
    toWrites,
    get isUnsaved() {
      return chosen.isUnsaved;
    },
    get removals() {
      return [chosen.removal, entered.removal];
    },
    async discard(): Promise<void> {
      await Promise.all([chosen.discard(), entered.discard()]);
      await findTemplate();
    },
  };
}

/** The building's types, and that of the work order even if it is no longer offered. */
function typesOf(order: WorkOrder, building: Building | undefined): readonly Type[] {
  const types = building?.issueTypes ?? [];
  const { categoryIssueId: id, categoryIssue: name } = order;
  if (types.some((type) => type.id === id)) return types;
  return [{ id, name, category: '', categoryId: '', showCategory: false }, ...types];
}
