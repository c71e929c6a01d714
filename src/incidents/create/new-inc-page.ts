/** Where an incident is reported, on the spot and without a network. */
import { html, nothing, render } from 'lit-html';
import { buildingChoice } from '../../buildings/building-choice.ts';
import { getPartialBuildingList } from '../../buildings/buildings.ts';
import { getPMO } from '../../core/session/session.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { formatDt, dateToQor } from '../../core/text/dates.ts';
import { answerFields, takeAnswers } from '../../forms/answer-fields.ts';
import { templateOf } from '../../forms/templates.ts';
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import { choice } from '../../kit/controls/choice.ts';
import type { OpenPage } from '../../kit/pages.ts';
import { fact } from '../../kit/views/facts.ts';
import { icon } from '../../kit/views/icons.ts';
import { loading } from '../../kit/views/states.ts';
import { newPhotos } from '../../photos/new-photos.ts';
import { newRecord } from '../../records/new-record.ts';
import { lookAt } from '../list/view.ts';
import { incidents } from '../repository.ts';
import { faultIn, formOf, newIncidentOf, UNTOUCHED, type Entered, type Known } from './form.ts';
import markup from './new-inc-page.html?raw';

export { markup };

declare module '../../kit/pages.ts' {
  interface Pages {
    pageNewInc: void;
  }
}

const NO_TYPE = { id: '', name: '-- Select --' };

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
        untouched: { ...UNTOUCHED, at: Date.now() },
        begun: ['at'],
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

  function enter(fields: Partial<Entered>): void {
    typed.change(fields);
    draw();
  }

  /** Reads what is asked about the chosen type. Of several, the last counts. */
  async function learn(): Promise<void> {
    const { type } = typed.value;
    const template = type ? await templateOf(type) : undefined;
    if (type !== typed.value.type) return;
    known = { ...known, template };
    draw();
  }

  function choose(fields: Partial<Entered>): Promise<void> {
    known = { ...known, template: undefined };
    enter({ type: '', typeAnswers: {}, ...fields });
    return learn();
  }

  function draw(): void {
    if (signal.aborted) return;
    const entered = typed.value;
    const { building, types, type, note, questions, typeQuestions } = formOf(entered, known);
    const moment = formatDt(dateToQor(new Date(entered.at)));
    render(
      html`<div class="fields">
        ${buildingChoice({
          id: 'ddBuildingInc2',
          buildings,
          chosen: building?.buildingId,
          choose: (id) => choose({ building: id }),
          isRequired: true,
        })}
        ${choice({
          id: 'ddTypeInc2',
          label: 'TYPE',
          isRequired: true,
          rows: [NO_TYPE, ...types],
          chosen: type,
          choose: ({ id }) => choose({ type: id }),
        })}
        ${note ? html`<p class="fault" id="divIncNotes">${icon('warning')}${note}</p>` : nothing}
        <dl class="facts">
          ${fact('Date occurred', moment, 'divDateOccurredInc2')}
          ${fact('Date reported', moment, 'divDateReportedInc2')}
        </dl>
        <div class="pair">
          ${answerFields(questions, {
            value: entered.answers,
            change: (answers) => typed.change({ answers: { ...typed.value.answers, ...answers } }),
          })}
        </div>
        ${
          typeQuestions.length > 0
            ? html`<section class="fields" id="newIncFormQuestions">
                <h2>${STRINGS.ADDIT_INFO}</h2>
                ${answerFields(typeQuestions, {
                  value: entered.typeAnswers,
                  change: (answers) =>
                    typed.change({ typeAnswers: { ...typed.value.typeAnswers, ...answers } }),
                })}
              </section>`
            : nothing
        }
        <section class="fields" id="liPhotosIncCrt">${photos.draw()}</section>
      </div>`,
      content,
    );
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
