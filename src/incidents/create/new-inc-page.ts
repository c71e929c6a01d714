/** The page on which an incident is reported. */
import { render } from 'lit-html';
import { getPartialBuildingList, getSummaryTag } from '../../buildings/buildings.ts';
import { getPMO } from '../../core/session/session.ts';
import { agreesToLose } from '../../kit/dialogs.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { takeAnswers } from '../../forms/answer-fields.ts';
import { hasAnswers, type Answers } from '../../forms/question.ts';
import { isTemplateAwaited, templateOf, templatesKey } from '../../forms/templates.ts';
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import type { OpenPage } from '../../kit/pages.ts';
import { loading } from '../../kit/views/states.ts';
import { newPhotos } from '../../photos/new-photos.ts';
import { newRecord } from '../../records/new-record.ts';
import { watching } from '../../records/watch.ts';
import { showInList } from '../list/view.ts';
import { incidents } from '../repository.ts';
import { fieldsOfForm } from './fields.ts';
import { faultIn, formOf, newIncidentOf, UNTOUCHED, type Entered, type Known } from './form.ts';
import markup from './new-inc-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageNewInc: void;
  }
}

export async function pageNewIncLoaded({ leave, signal }: OpenPage<'pageNewInc'>): Promise<void> {
  const [content, create] = [getDOM('newIncPane'), getDOM('btnNewInc2')];
  render(loading(), content);
  const incident = await newRecord(
    incidents,
    {
      draftKey: 'newInc',
      marker: 'VANTROIDENTINCID',
      noun: 'incident',
      untouched: UNTOUCHED,
      content,
      async created(one) {
        showInList(one);
        await leave();
      },
    },
    signal,
  );
  const { typed } = incident;
  const photos = await newPhotos(
    incident,
    { suffix: 'IncCrt', screen: 'inc', asksForTenants: false },
    draw,
  );
  let known: Known;

  /**
   * What can be chosen, and the questions about the type. Read again when more of it is loaded while the form
   * is open.
   */
  const source = {
    keys: [getSummaryTag('incidentTypes'), templatesKey()],
    async read(): Promise<Known> {
      const { type } = typed.value;
      const [buildings, template, isAwaited] = await Promise.all([
        getPartialBuildingList('incidentTypes'),
        type ? templateOf(type) : undefined,
        type ? isTemplateAwaited(type) : false,
      ]);
      return { buildings, template, isTemplateAwaited: isAwaited };
    },
  };

  function answer(group: 'answers' | 'typeAnswers', answers: Answers): void {
    typed.change({ [group]: { ...typed.value[group], ...answers } });
  }

  async function choose(fields: Partial<Entered>): Promise<void> {
    // The answers belong to the type that is chosen now.
    const isAsked = hasAnswers(typed.value.typeAnswers);
    if (isAsked && !(await agreesToLose(STRINGS.PREV_DATA_LOST))) return draw();
    known = { ...known, template: undefined, isTemplateAwaited: false };
    typed.change({ type: '', typeAnswers: {}, ...fields });
    draw();
    return refreshKnown();
  }

  function draw(): void {
    if (signal.aborted) return;
    const [entered, entering] = [typed.value, { choose, answer }];
    const form = formOf(entered, known);
    render(fieldsOfForm(form, entered, known, entering, photos.draw()), content);
  }

  const refreshKnown = watching(
    source,
    (latest) => {
      known = latest;
      draw();
    },
    signal,
  );
  await refreshKnown();

  async function make() {
    // The questions of a type that was just chosen may not be on screen yet.
    const latest = await source.read();
    const entered = typed.value;
    const form = formOf(entered, latest);
    const fault = faultIn(form);
    if (fault) return fault;
    const questions = [...form.questions, ...form.typeQuestions];
    const answers = await takeAnswers(questions, { ...entered.answers, ...entered.typeAnswers });
    const { template } = latest;
    return answers && newIncidentOf({ form, entered, template, answers }, getPMO(), photos.upload);
  }
  bindEvent(create, 'click', () => incident.create(make, 'Incident created'));
}
