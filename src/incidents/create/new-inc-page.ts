/** Where an incident is reported, on the spot and without a network. */
import { render } from 'lit-html';
import { getPartialBuildingList, getSummaryTag } from '../../buildings/buildings.ts';
import { getPMO } from '../../core/session/session.ts';
import { agreesToLose } from '../../core/strings/alerts.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { takeAnswers } from '../../forms/answer-fields.ts';
import { hasAnswers, type Answers } from '../../forms/question.ts';
import { templateOf, templatesKey } from '../../forms/templates.ts';
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import type { OpenPage } from '../../kit/pages.ts';
import { loading } from '../../kit/views/states.ts';
import { newPhotos } from '../../photos/new-photos.ts';
import { newRecord } from '../../records/new-record.ts';
import { watching } from '../../records/watch.ts';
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
  const incident = await newRecord(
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
  );
  const { typed } = incident;
  const photos = await newPhotos(
    incident,
    { suffix: 'IncCrt', screen: 'inc', asksForTenants: false },
    draw,
  );
  let known: Known;

  /** What can be chosen, and what is asked about the chosen type, also where it comes to the device only now. */
  const source = {
    keys: [getSummaryTag('incidentTypes'), templatesKey()],
    async read(): Promise<Known> {
      const { type } = typed.value;
      const [buildings, template] = await Promise.all([
        getPartialBuildingList('incidentTypes'),
        type ? templateOf(type) : undefined,
      ]);
      return { buildings, template };
    },
  };

  function answer(group: 'answers' | 'typeAnswers', answers: Answers): void {
    typed.change({ [group]: { ...typed.value[group], ...answers } });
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

  const learn = watching(
    source,
    (now) => {
      known = now;
      draw();
    },
    signal,
  );
  await learn();

  async function make() {
    // What was only just chosen may ask something.
    const now = await source.read();
    const entered = typed.value;
    const form = formOf(entered, now);
    const fault = faultIn(form);
    if (fault) return fault;
    const questions = [...form.questions, ...form.typeQuestions];
    const answers = await takeAnswers(questions, { ...entered.answers, ...entered.typeAnswers });
    const { template } = now;
    return answers && newIncidentOf({ form, entered, template, answers }, getPMO(), photos.upload);
  }
  bindEvent(create, 'click', () => incident.create(make, 'Incident created'));
}
