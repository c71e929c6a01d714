/** The type of issue, chosen from the building's. Another type brings its own questions along. */
import { html, nothing } from 'lit-html';
import type { Building, IssueType } from '../../../buildings/building.ts';
import { confirm, nalert } from '../../../core/strings/alerts.ts';
import { STRINGS } from '../../../core/strings/strings.ts';
import type { Named } from '../../../core/text/decode.ts';
import { answerFields, takeAnswers } from '../../../forms/answer-fields.ts';
import { questionsOf } from '../../../forms/custom-questions.ts';
import type { Answers } from '../../../forms/question.ts';
import { propose, templateOf, type Template } from '../../../forms/templates.ts';
import { choice } from '../../../kit/controls/choice.ts';
import { draft } from '../../../kit/drafts.ts';
import type { WorkOrder } from '../../work-order.ts';
import { putQuestions, saveDetails } from '../changes.ts';
import type { Editor, Scene } from '../section.ts';

const NOT_CHOSEN = { id: '0', name: '-- Select --' };

/** Ids; null while they are as the work order has them. */
const AS_SAVED = { category: null as string | null, issueType: null as string | null };

export async function issueTypeFields({ draftKey, signal, redraw }: Editor) {
  const chosen = await draft(`${draftKey}_issueType`, AS_SAVED, signal);
  const entered = await draft<Answers>(`${draftKey}_newQuestions`, {}, signal);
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

  function fields({ record: order, building }: Scene) {
    const types = typesOf(order, building);
    const type = types.find(({ id }) => id === (chosen.value.issueType ?? order.categoryIssueId));
    const categories = categoriesOf(types);
    const category = chosen.value.category ?? type?.categoryId;
    const isKnown = categories.some(({ id }) => id === category);
    const rows = isKnown ? types.filter(({ categoryId }) => categoryId === category) : types;
    return [
      categories.length > 0
        ? choice({
            id: 'ddWOIssueTypeCategory',
            label: STRINGS.ISSUE_CATEGORY,
            rows: [NOT_CHOSEN, ...categories],
            chosen: categories.find(({ id }) => id === category),
            choose: ({ id }) => choose({ category: id, issueType: NOT_CHOSEN.id }),
          })
        : nothing,
      choice<Named & { readonly category?: string }>({
        id: 'ddWOIssueType',
        label: STRINGS.ISSUE_TYPE,
        rows: [NOT_CHOSEN, ...rows],
        chosen: type,
        groupOf: ({ category = '' }) => category,
        choose: ({ id }) =>
          choose({ category: null, issueType: id === order.categoryIssueId ? null : id }),
      }),
      template && newType(order)
        ? html`<h4>${STRINGS.ADDIT_INFO}</h4>
            ${answerFields(questionsOf(propose(template)), entered)}`
        : nothing,
    ];
  }

  /** The writes that save it with the details; undefined when the user has to mend something first. */
  async function take({ record: order, building }: Scene, details: string) {
    const issueType = newType(order);
    if (issueType === null) return [saveDetails(details)];
    const type = typesOf(order, building).find(({ id }) => id === issueType);
    if (!type) {
      await nalert(STRINGS.SELECT_ISSUE_TYPE);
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
    const goesOn =
      !losesAnswers || (await confirm(STRINGS.PREV_DATA_LOST, STRINGS.CANCEL_OK_BUTTONS)) === 2;
    return goesOn ? writes : undefined;
  }

  return {
    fields,
    take,
    get removals() {
      return [chosen.removal, entered.removal];
    },
    async discard(): Promise<void> {
      await Promise.all([chosen.discard(), entered.discard()]);
      await findTemplate();
    },
  };
}

type Type = Pick<IssueType, 'id' | 'name' | 'category' | 'categoryId' | 'showCategory'>;

/** Those of the building; the work order's own also when it is no longer offered. */
function typesOf(order: WorkOrder, building: Building | undefined): readonly Type[] {
  const types = building?.issueTypes ?? [];
  const { categoryIssueId: id, categoryIssue: name } = order;
  if (types.some((type) => type.id === id)) return types;
  return [{ id, name, category: '', categoryId: '', showCategory: false }, ...types];
}

/** Each once, in the building's order. */
function categoriesOf(types: readonly Type[]): readonly Named[] {
  const shown = types.filter(({ showCategory }) => showCategory);
  return [...new Map(shown.map(({ categoryId, category }) => [categoryId, category]))].map(
    ([id, name]) => ({ id, name }),
  );
}
