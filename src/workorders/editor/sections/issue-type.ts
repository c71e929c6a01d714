/** The type of issue, chosen from the building's. Another type brings its own questions along. */
import { html, nothing } from 'lit-html';
import type { Building } from '../../../buildings/building.ts';
import { agreesToLose } from '../../../core/strings/alerts.ts';
import { STRINGS } from '../../../core/strings/strings.ts';
import { showFault } from '../../../kit/controls/fault.ts';
import { draftFields, takeAnswers } from '../../../forms/answer-fields.ts';
import { questionsOf } from '../../../forms/custom-questions.ts';
import type { Answers } from '../../../forms/question.ts';
import { propose, templateOf, type Template } from '../../../forms/templates.ts';
import { draft } from '../../../kit/drafts.ts';
import { issueTypeChoices, NOT_CHOSEN, type Type } from '../../issue-type-choices.ts';
import type { WorkOrder } from '../../work-order.ts';
import { putQuestions, saveDetails } from '../changes.ts';
import type { Editor, Props } from '../section.ts';

/** Ids; null while they are as the work order has them. */
const AS_SAVED = { category: null as string | null, issueType: null as string | null };

export async function issueTypeFields({ draftKey, signal, redraw }: Editor) {
  const [chosen, entered] = await Promise.all([
    draft(`${draftKey}_issueType`, AS_SAVED, signal),
    draft<Answers>(`${draftKey}_newQuestions`, {}, signal),
  ]);
  /** What the chosen type asks. */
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

  /** Null also when the office has made the same change meanwhile. */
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
        chooseCategory: (id) => choose({ category: id, issueType: NOT_CHOSEN.id }),
        chooseType: (id) =>
          choose({ category: null, issueType: id === order.categoryIssueId ? null : id }),
      }),
      template && newType(order)
        ? html`<h3>${STRINGS.ADDIT_INFO}</h3>
            ${draftFields(questionsOf(propose(template)), entered)}`
        : nothing,
    ];
  }

  /** The writes that save it with the details; undefined when the user has to mend something first. */
  async function take({ record: order, building }: Props, details: string) {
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
    const goesOn = !losesAnswers || (await agreesToLose(STRINGS.PREV_DATA_LOST));
    return goesOn ? writes : undefined;
  }

  return {
    fields,
    take,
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

/** Those of the building; the work order's own also when it is no longer offered. */
function typesOf(order: WorkOrder, building: Building | undefined): readonly Type[] {
  const types = building?.issueTypes ?? [];
  const { categoryIssueId: id, categoryIssue: name } = order;
  if (types.some((type) => type.id === id)) return types;
  return [{ id, name, category: '', categoryId: '', showCategory: false }, ...types];
}
