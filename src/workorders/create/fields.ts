/** The fields of a new work order. They begin with what a user on site knows first. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { buildingChoice } from '../../buildings/building-choice.ts';
import { sayTenantsMissing } from '../../buildings/not-here.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import type { Named } from '../../core/text/decode.ts';
import { answerFields } from '../../forms/answer-fields.ts';
import { questionsOf } from '../../forms/custom-questions.ts';
import { propose, QUESTIONS_AWAITED } from '../../forms/templates.ts';
import { questionsOf as fieldsOf } from '../../forms/work-order-form.ts';
import { choice } from '../../kit/controls/choice.ts';
import { textField, tick } from '../../kit/controls/fields.ts';
import { awaited, blocker } from '../../kit/views/missing-data.ts';
import { fact } from '../../kit/views/facts.ts';
import { unavailable } from '../../kit/views/states.ts';
import { issueTypeChoices } from '../issue-type-choices.ts';
import { costsSection } from './costs-section.ts';
import { chooseBuilding, chooseCategory, chooseIssueType, type Entered } from './entered.ts';
import { buildingIdOf, type Form, type Known } from './form.ts';
import { LONGEST, saySuite } from './places.ts';

/** In characters. */
const LONGEST_DETAILS = 4000;

interface Entering {
  readonly entered: Entered;
  readonly known: Known;
  readonly enter: (fields: Partial<Entered>) => unknown;
}

const ISSUE = { category: 'ddNewWOIssueTypeCategory', type: 'ddNewWOIssueType' };

/** `photos` are shown right below the details of the issue. */
export function fieldsOfForm(form: Form, entering: Entering, photos: TemplateResult) {
  const { entered, known, enter } = entering;
  const { seed } = entered;
  const buildingId = buildingIdOf(entered, known.buildings);
  const isGiven = seed.buildingId !== undefined;
  const isBuildingMissing = Number(buildingId) > 0 && !form.building;
  const isReady = form.building && !form.isTenantMissing && !form.blocker;
  return html`${buildingChoice({
    id: 'ddNewWOBuilding',
    buildings: known.buildings.filter((one) => !isGiven || one.buildingId === buildingId),
    chosen: buildingId,
    choose: (building) => enter(chooseBuilding(building)),
    isRequired: true,
    isGiven,
  })}
  ${isReady ? issueFields(form, entering) : nothing}
  ${
    isBuildingMissing || form.isTenantMissing
      ? unavailable({
          title: 'Not on this device yet',
          text: `This ${isBuildingMissing ? 'building' : 'tenant'} comes with the next refresh that reaches the server.`,
        })
      : form.blocker && blocker(form.blocker)
  }
  ${photos} ${isReady ? otherFields(form, entering) : nothing}`;
}

/** The type of issue, for whom the order is, where, and the details. */
function issueFields(form: Form, { known, enter }: Entering) {
  const { session } = known;
  return [
    issueTypeChoices(ISSUE, form.issueTypes, {
      category: form.category,
      type: form.issueType,
      chooseCategory: (id) => enter(chooseCategory(id)),
      chooseType: (id) => enter(chooseIssueType(id)),
    }),
    choice({
      id: 'ddNewWOTenant',
      label: session.referToTenantAs.toUpperCase(),
      rows: form.reporters,
      chosen: form.tenant,
      choose: ({ id }) => enter({ tenant: id, contact: null }),
      isRequired: form.isTenantRequired,
    }),
    known.tenants || session.vendorEmployee ? nothing : awaited(sayTenantsMissing()),
    form.isSelfReported
      ? html`<dl class="facts">
          ${fact(STRINGS.CONTACT, session.username, 'spNewWOContactSelf')}
        </dl>`
      : contact(form, enter),
    form.noSuites && blocker(form.noSuites),
    html`<div class="pair">
      ${form.suites.length > 0 ? suites(form, enter) : nothing}
      ${
        form.building!.showSuites
          ? nothing
          : textField({
              id: 'txtNewWOFloor',
              label: session.referToFloorAs.toUpperCase(),
              value: form.floor,
              change: (floor) => enter({ floor }),
              longest: LONGEST.floor,
            })
      }
      ${location(form, enter)}
    </div>`,
    textField({
      id: 'txtNewWODetails',
      label: STRINGS.DETAILS,
      isRequired: true,
      value: form.details,
      change: (details) => enter({ details }),
      longest: LONGEST_DETAILS,
      lines: 3,
    }),
  ];
}

function contact(form: Form, enter: Entering['enter']) {
  const { tenant, contacts, contact, noContacts, isFloorGiven } = form;
  if (noContacts) return blocker(noContacts);
  return choice({
    id: 'ddNewWOContact',
    label: STRINGS.CONTACT,
    rows: contacts,
    chosen: contact,
    choose({ id }) {
      const floor = tenant?.contacts.find((one) => one.id === id)?.floor;
      return enter({ contact: id, ...(floor && !isFloorGiven && { floor }) });
    },
    isRequired: true,
  });
}

/** The organization's questions, the costs, the assignee and the options. */
function otherFields(form: Form, { entered, known, enter }: Entering) {
  const { session } = known;
  const { template, isSelfReported, canAssign, assignees, assignee } = form;
  return [
    template
      ? html`<section class="fields" id="newWOFormQuestions">
          <h2>${STRINGS.ADDIT_INFO}</h2>
          ${answerFields(questionsOf(propose(template)), {
            value: entered.answers,
            change: (answers) => enter({ answers: { ...entered.answers, ...answers } }),
          })}
        </section>`
      : nothing,
    known.isTemplateAwaited ? awaited(QUESTIONS_AWAITED) : nothing,
    form.typeForm.questions.length > 0
      ? html`<section class="fields" id="createWOFormSection">
          ${answerFields(fieldsOf(form.typeForm), {
            value: entered.formAnswers,
            change: (answers) => enter({ formAnswers: { ...entered.formAnswers, ...answers } }),
          })}
        </section>`
      : nothing,
    form.jobCost
      ? costsSection(form.jobCost, entered.costs, form.codesOffered, session, enter)
      : nothing,
    canAssign
      ? choice({
          id: 'ddNewWOAssignTo',
          label: 'ASSIGN TO',
          rows: assignees,
          chosen: assignees.find(({ id }) => id === assignee.id),
          choose: ({ id }) => enter({ assignee: id }),
        })
      : nothing,
    session.vendorEmployee
      ? nothing
      : tick({
          id: 'chkKeepMeInformed',
          label: 'Keep me informed',
          isTicked: form.isInformed,
          change: (isInformed) => enter({ isInformed }),
        }),
    isSelfReported
      ? nothing
      : tick({
          id: 'chkProactiveReport',
          label: 'Proactive Report',
          isTicked: form.isProactive,
          change: (isProactive) => enter({ isProactive }),
        }),
  ];
}

function suites({ building, suites, suite }: Form, enter: Entering['enter']) {
  const none = { id: '0', name: '-- Select --', category: '' };
  return choice<Named & { readonly category: string }>({
    id: 'ddNewWOSuite',
    label: building!.referToSuiteAs.toUpperCase(),
    rows: [none, ...suites],
    chosen: suite,
    textOf: ({ name }) => saySuite(name),
    groupOf: ({ category }) => category.replaceAll('--', '').trim(),
    choose: ({ id }) => enter({ suite: id }),
    isRequired: true,
  });
}

/** A strict building allows only its own locations; elsewhere the user can also type one. */
function location({ location, locations, isStrict }: Form, enter: Entering['enter']) {
  const none = { id: '', name: '-- Select --' };
  const toRow = (name: string) => ({ id: '', name });
  const known = locations.find(({ name }) => name === location);
  return choice<Named>({
    id: 'txtNewWOLocation',
    label: STRINGS.LOCATION,
    rows: [none, ...locations],
    chosen: known ?? (location ? toRow(location) : none),
    choose: (row) => enter({ location: row === none ? '' : row.name }),
    ...(!isStrict && { own: { longest: LONGEST.location, toRow } }),
  });
}
