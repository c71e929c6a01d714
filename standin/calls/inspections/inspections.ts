/** Reading inspections: the user's own and all others, one by itself, and the questions of one section. */
import { mayEnter, type Data } from '../../data/data.ts';
import type { Inspection, InspectionSection } from '../../data/inspections/inspections.ts';
import { ORGANIZATION } from '../../data/names.ts';
import type { User } from '../../data/records.ts';
import { documentRecord } from '../documents.ts';
import { isDone, isComplete, linkedOrders, questionRecord } from './inspection-questions.ts';
import { templateFlags } from './inspection-templates.ts';
import { listReply } from '../lists.ts';
import { mappingsIn, refuse, type Asked } from '../route.ts';
import { isOpen } from '../task-changes.ts';
import { entryRecord, sentFlag, sentId, sentTime } from '../wire.ts';

/**
 * Keeps open inspections in buildings the user may enter that also pass `wanted`, earliest due
 * first. The id breaks ties, so two inspections due at the same moment come out the same way each
 * time. `listReply` hashes its rows in order, so an unsteady order would look like a change to the
 * client.
 */
function select(data: Data, user: User, wanted: (one: Inspection) => boolean): Inspection[] {
  return [...data.inspections.values()]
    .filter((one) => isOpen(one) && mayEnter(user, one.building) && wanted(one))
    .sort((one, other) => one.dueAt - other.dueAt || one.id - other.id);
}

/**
 * Compares party objects by identity, so an assignee has to be the same object as the user's
 * party, not a copy with an equal id.
 */
export function ownInspections(data: Data, user: User): Inspection[] {
  return select(data, user, ({ assignee }) => assignee === user.party);
}

/** One is named by its id, or by the placeholder that a phone gave it. */
export function findInspection({ data, parameters }: Asked): Inspection | undefined {
  // Takes the mapping called `sr` and passes over others in the same JSON. Without that field
  // `mappingsIn` gives an empty array, and the id is used instead.
  const named = mappingsIn(parameters).find(({ name }) => name === 'sr')?.externalMapping;
  if (named === undefined) return data.inspections.get(Number(parameters.get('sr')));
  // A placeholder that matches nothing gives undefined; there is no second try with the id in
  // `sr`.
  return [...data.inspections.values()].find(({ externalMapping }) => externalMapping === named);
}

/**
 * Answers two kinds of request: one named inspection as a full record, or a list of short rows.
 * Both go through `listReply`, so the client reads the same envelope either way.
 */
export function listInspections(asked: Asked): object {
  const { data, user, parameters } = asked;
  if (parameters.has('sr') || parameters.has('extMappingJSON')) {
    const one = findInspection(asked);
    const withOrders = parameters.get('show_assoc_wo') === '1';
    // A named inspection skips `select`, so it can be read after it is completed or closed. One
    // that is unknown, or in a building the user may not enter, gives an empty list and not a
    // refusal.
    return listReply(data, one && mayEnter(user, one.building) ? [one] : [], (inspection) =>
      inspectionRecord(inspection, withOrders),
    );
  }
  // A value other than `mi`, or none, gives the open inspections of every assignee in the
  // buildings the user may enter.
  const isOwn = parameters.get('iv') === 'mi';
  return listReply(
    data,
    isOwn ? ownInspections(data, user) : select(data, user, () => true),
    inspectionRow,
  );
}

export function listSectionQuestions(asked: Asked): object {
  const id = Number(asked.parameters.get('qsid'));
  // The section is looked for within the named inspection alone, so both the inspection and `qsid`
  // must be sent. An unknown inspection and an unknown section end in the same refusal.
  const section = findInspection(asked)?.sections.find((one) => one.id === id);
  if (!section) return refuse('This section does not exist.');
  return {
    sectionQuestions: section.questions.map((question) => questionRecord(question, section)),
  };
}

/**
 * The short form used in lists, which `inspectionRecord` also spreads as its base, so a field
 * changed here changes in both. Sections are added for the dynamic kind only; spreading `false`
 * adds nothing.
 */
function inspectionRow(inspection: Inspection): object {
  const { id, externalMapping, code, kind, building, tenant, sections } = inspection;
  return {
    serviceRequestId: sentId(id),
    ...(externalMapping === undefined ? {} : { externalMapping }),
    fcode: code,
    dueDate: sentTime(inspection.dueAt),
    inspectionTitle: inspection.name,
    buildingName: building.name,
    referToAs: tenant?.name ?? ORGANIZATION,
    isTenantInspection: sentFlag(id, tenant !== undefined),
    isDynamicInspection: sentFlag(id, kind === 'dynamic'),
    ...(kind === 'dynamic' && { sections: sections.map(sectionRecord) }),
  };
}

/**
 * Gives counts in place of the questions themselves, which `listSectionQuestions` delivers by
 * section id. With five questions of which three are done, `savedQuestions` is 3 and
 * `allQuestions` is 5. A section without a floor has no parent.
 */
function sectionRecord(section: InspectionSection): object {
  const { id, name, floor, code, questions } = section;
  return {
    sectionId: sentId(id),
    section: name,
    parentSectionId: floor?.id,
    parentSection: floor?.name,
    fcode: code,
    sectionComplete: isComplete(section),
    savedQuestions: questions.filter(isDone).length,
    allQuestions: questions.length,
  };
}

/**
 * Starts from the row and adds to it; a later key would replace one of the same name from
 * `inspectionRow` or `templateFlags`.
 */
function inspectionRecord(inspection: Inspection, withOrders: boolean): object {
  const { id, kind, building, tenant, contact, assignee, sections, documents } = inspection;
  // A dynamic inspection gets an empty `bodyQuestions`, because its row already lists the
  // sections. The other kinds get the questions of all sections in one flat list. Linked orders
  // need both the dynamic kind and `show_assoc_wo` set to 1.
  const isDynamic = kind === 'dynamic';
  return {
    ...inspectionRow(inspection),
    ...templateFlags({ isTenantInspection: tenant !== undefined }),
    status: inspection.status,
    dateOfInspection: sentTime(inspection.completedAt),
    buildingId: sentId(building.id),
    ...(assignee && { assignedTo: sentId(assignee.id), assignedToName: assignee.name }),
    ...(tenant && { tenantId: tenant.id }),
    contactId: contact.id,
    contact: contact.name,
    contactType: tenant ? 'Contact' : 'employee',
    isContactMessageable: sentFlag(id, tenant !== undefined),
    isEquipmentInspection: kind === 'equipment',
    headerQuestions: inspection.header.map((question) => questionRecord(question)),
    bodyQuestions: isDynamic
      ? []
      : sections.flatMap((section) =>
          section.questions.map((question) => questionRecord(question, section)),
        ),
    ...(isDynamic &&
      withOrders && {
        assocWorkOrders: linkedOrders(sections.flatMap(({ questions }) => questions)),
      }),
    history: inspection.history.map(entryRecord),
    ...(documents.length > 0 ? { documents: documents.map(documentRecord) } : {}),
  };
}
