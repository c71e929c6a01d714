/** Where an incident is reported, on the spot and without a network. */
import { render } from 'lit-html';
import { getPartialBuildingList } from '../../buildings/buildings.ts';
import { getPMO } from '../../core/session/session.ts';
import { agreesToLose } from '../../core/strings/alerts.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { takeAnswers } from '../../forms/answer-fields.ts';
import { hasAnswers, type Answers } from '../../forms/question.ts';
import { templateOf } from '../../forms/templates.ts';
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import type { OpenPage } from '../../kit/pages.ts';
import { loading } from '../../kit/views/states.ts';
import { newPhotos } from '../../photos/new-photos.ts';
import { newRecord } from '../../records/new-record.ts';
import { lookAt } from '../list/view.ts';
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
  const [incident, buildings] = await Promise.all([
    newRecord(
      incidents,
      {
        draftKey: 'newInc',
        marker: 'VANTROIDENTINCID',
        noun: 'incident',
        untouched: UNTOUCHED,
        content,
        async created(one) {
          lookAt(one);
          await leave();
        },
      },
      signal,
    ),
    getPartialBuildingList('incidentTypes'),
  ]);
  const { typed } = incident;
  let known: Known = { buildings, template: undefined };
  const photos = await newPhotos(
    incident,
    { suffix: 'IncCrt', screen: 'inc', asksForTenants: false },
    draw,
  );

  function answer(group: 'answers' | 'typeAnswers', answers: Answers): void {
    typed.change({ [group]: { ...typed.value[group], ...answers } });
  }

  /** Reads what is asked about the chosen type. Of several, the last counts. */
  async function learn(): Promise<void> {
    const { type } = typed.value;
    const template = type ? await templateOf(type) : undefined;
    if (type !== typed.value.type) return;
    known = { ...known, template };
    draw();
  }

  async function choose(fields: Partial<Entered>): Promise<void> {
    // Another type asks other things.
    const isAsked = hasAnswers(typed.value.typeAnswers);
    if (isAsked && !(await agreesToLose(STRINGS.PREV_DATA_LOST))) return draw();
    known = { ...known, template: undefined };
    typed.change({ type: '', typeAnswers: {}, ...fields });
    draw();
    return learn();
  }

  function draw(): void {
    if (signal.aborted) return;
    const [entered, entering] = [typed.value, { choose, answer }];
    const form = formOf(entered, known);
    render(fieldsOfForm(form, entered, known, entering, photos.draw()), content);
  }

  async function make() {
    // What was only just chosen may ask something.
    await learn();
    const entered = typed.value;
    const form = formOf(entered, known);
    const fault = faultIn(form);
    if (fault) return fault;
    const questions = [...form.questions, ...form.typeQuestions];
    const answers = await takeAnswers(questions, { ...entered.answers, ...entered.typeAnswers });
    const { template } = known;
    return answers && newIncidentOf({ form, entered, template, answers }, getPMO(), photos.upload);
  }
  bindEvent(create, 'click', () => incident.create(make, 'Incident created'));
  await learn();
}
