/**
 * Loads inspections, for the loads and for the screens alike: a list, the sections that have changed, and the
 * records themselves. A record is stored with its change code only once all its sections are there, so that
 * the next load continues one that was interrupted.
 */
import { CONST } from '../core/constants.ts';
import { getReadReq } from '../core/requests/builders.ts';
import { getPMO } from '../core/session/session.ts';
import { stay } from '../core/session/stay.ts';
import type { Group } from '../core/reads/reads.ts';
import { getChangeCodes } from '../core/store/change-codes.ts';
import { flag, isList, list, record } from '../core/text/decode.ts';
import {
  readRecord,
  renewerOf,
  singleRecords,
  type ReadOne,
} from '../records/cache/single-record.ts';
import type { StoredList } from '../records/cache/stored-list.ts';
import { referenceParameters, serviceRequest } from '../records/reference.ts';
import { quietly } from '../sync/engine/failure.ts';
import { renewList } from '../sync/engine/fresh.ts';
import {
  loadChanged,
  loadRecords,
  readList,
  type ListSource,
  type Outcome,
  type Part,
  type RecordSource,
  type Row,
} from '../sync/engine/load-list.ts';
import { rowsIn } from '../sync/engine/empty-lists.ts';
import { startRun, type Run, type Watcher } from '../sync/engine/run.ts';
import { upToDate } from '../sync/on-demand/stamps.ts';
import { sectionArrived, whileArriving } from './arriving.ts';
import {
  decodeInspection,
  decodeRow,
  decodeSection,
  isOpen,
  type Inspection,
  type InspectionRow,
  type Section,
} from './inspection.ts';
import { allInspections, inspections, keepQuestions, myInspections } from './repository.ts';

const READ = { qorBT: 'OB', json: 'T' };
export const INSPECTIONS = { ...READ, subTT: 'InspectionsList' };
/** A dynamic inspection is read without its questions. */
export const WITH_SECTIONS = { sections_only: 1, show_assoc_wo: 1 };

const SECTIONS: RecordSource<Part> = {
  // The key of a section is that of its inspection with the section's id behind it, as in `sectionRows`.
  recordKey: inspections.key,
  doing: 'Loading inspection section',
  load: (section, run) => section.load(run),
};

function sectionRows(inspectionId: string, sections: readonly Section[]): readonly Part[] {
  return sections.map((section) => ({
    id: `${inspectionId}_${section.sectionId}`,
    code: section.fcode,
    load: (run) => loadSection(inspectionId, section, run),
  }));
}

async function loadSection(
  inspectionId: string,
  { sectionId, fcode, allQuestions }: Section,
  run: Run,
): Promise<Group> {
  const request = getReadReq({
    ...READ,
    subTT: 'GetSectionQuestions',
    ...referenceParameters(serviceRequest(inspectionId)),
    qsid: sectionId,
  });
  const { text, value } = await run.read(
    { ...request, timeout: CONST.HALF_MINUTE },
    `Inspection ${inspectionId} section ${sectionId}`,
    (fields) => {
      const questions = rowsIn(fields, 'sectionQuestions');
      return questions === false ? undefined : { questions };
    },
  );
  sectionArrived(inspectionId);
  // An empty list is no answer if the inspection says that the section has questions.
  const isPlausible = allQuestions > 0 ? value.questions?.length : value.questions;
  if (isPlausible) return keepQuestions(inspectionId, sectionId, text, fcode);
  run.doubt();
  return [];
}

async function areStored(sections: readonly Part[]): Promise<boolean> {
  const codes = await getChangeCodes(sections.map(({ id }) => inspections.key(id)));
  return sections.every(({ code }, index) => code === '' || code === codes[index]);
}

async function readInspection(run: Run, id: string, isDynamic: boolean, timeout?: number) {
  const stored = await inspections.read(id);
  return readRecord(run, id, {
    parameters: { ...INSPECTIONS, ...(isDynamic && WITH_SECTIONS) },
    decode: decodeInspection,
    // An inspection without its questions could be completed unanswered. While it is open, it can't lose them all.
    isWhole(sent) {
      const isSentDynamic = flag(sent['isDynamicInspection']);
      if (isSentDynamic && !isDynamic) return true;
      const asked = isSentDynamic ? 'sections' : 'bodyQuestions';
      const isLost = list(sent[asked], record).length === 0 && (stored?.[asked] ?? []).length > 0;
      return isList(sent[asked]) && !(isLost && isOpen(decodeInspection(sent)));
    },
    subject: 'Inspection',
    ...(timeout && { timeout }),
  });
}

interface ListedInspection extends Row {
  readonly row: InspectionRow;
  readonly sections: readonly Part[];
}

interface InspectionList extends ListSource<ListedInspection> {
  readonly rows: StoredList<Inspection, InspectionRow>;
}

const SOURCE = {
  subject: 'Inspections.',
  doing: 'Loading your inspections and their sections',
  decodeRow(sent: unknown) {
    const row = decodeRow(sent);
    const { serviceRequestId: id, fcode: code } = row;
    return {
      id,
      code,
      row,
      sections: sectionRows(id, list(record(sent)['sections'], decodeSection)),
    };
  },
  recordKey: inspections.key,
  partsOf: ({ sections }: ListedInspection) => sections,
  async load({ id, code, row, sections }: ListedInspection, run: Run) {
    const isDynamic = row.isDynamicInspection;
    const [inspection, reply] = await readInspection(run, id, isDynamic);
    // The server no longer has it. Nothing is stored, so the next load asks for it again.
    if (!inspection) return [];
    // The list may come without sections.
    const others = sections.length > 0 ? [] : sectionRows(id, inspection.sections);
    await loadRecords(run, others, SECTIONS);
    const isWhole = await areStored([...sections, ...others]);
    return inspections.keep(inspection, reply, isWhole ? code : '');
  },
};

const MINE: InspectionList = {
  ...SOURCE,
  rows: myInspections,
  request: () => getReadReq({ ...INSPECTIONS, iv: 'mi', ids_only: 1, sections_only: 1 }),
  code: () => myInspections.code(),
  keep: (fresh) => inspections.keepList(myInspections, fresh),
  seen: ({ timestamp }, missing) => upToDate('inspections', timestamp, missing),
};

const ALL: InspectionList = {
  ...SOURCE,
  rows: allInspections,
  request: () => getReadReq({ ...INSPECTIONS, ids_only: 1, sections_only: 1 }),
  code: () => allInspections.code(),
  keep: (fresh) => inspections.keepList(allInspections, fresh),
};

async function load(run: Run, source: InspectionList): Promise<Outcome> {
  run.progress(source.doing);
  const fresh = await readList(run, source);
  const known = new Set(await source.rows.ids());
  const arriving = fresh.rows
    .filter(({ id }) => !known.has(id))
    .map(({ row, sections }) => ({ ...row, sections: sections.length }));
  return whileArriving(source.rows, arriving, () => loadChanged(run, fresh, source));
}

export const loadInspections = (run: Run) => load(run, MINE);

/** Reads the user's own inspections again, if that is due, while they look at the list. */
export function renewMyInspections(isAskedFor = false): Promise<void> {
  return renewList(myInspections.key, loadInspections, { isAskedFor });
}

/** The same for all inspections that they may see. In ON-DEMAND mode, opening that list is asking for it. */
export function renewAllInspections(isAskedFor = getPMO().syncMode === 'ON-DEMAND'): Promise<void> {
  // As in `lookUp`, an answer that never comes must not keep the list loading for minutes.
  const read = (run: Run) => load(run.part({ isOptional: true }), ALL);
  return renewList(allInspections.key, read, { isAskedFor });
}

/** Reads all of the user's own inspections again, even those that haven't changed. */
export async function reloadInspections(signal: AbortSignal, watcher: Watcher): Promise<void> {
  await startRun('reload', loadInspections, { signal, watcher });
}

/**
 * Reads an inspection, and those of its sections that are `wanted`. Whether an unknown inspection has sections
 * is only known from its reply: then it is read once more, with them.
 */
const readWith =
  (wanted: (section: Section) => boolean): ReadOne<Inspection> =>
  async (run, id, timeout) => {
    const stored = await inspections.read(id);
    const wasDynamic = stored?.isDynamicInspection ?? false;
    let [inspection, reply] = await readInspection(run, id, wasDynamic, timeout);
    if (inspection?.isDynamicInspection && !stored) {
      [inspection, reply] = await readInspection(run, id, true, timeout);
    }
    if (!inspection) return [undefined];
    const { serviceRequestId, sections } = inspection;
    await loadRecords(run, sectionRows(serviceRequestId, sections.filter(wanted)), SECTIONS);
    const isWhole = await areStored(sectionRows(serviceRequestId, sections));
    return [isWhole ? inspection : { ...inspection, fcode: '' }, reply];
  };

export const { renew: updateSingleInspection, find: findInspection } = singleRecords(
  inspections,
  readWith(() => true),
  ({ assignedTo }) => assignedTo === getPMO().lprty,
);

/**
 * Reads an inspection again with the section that the user opens, in case colleagues have answered there. The
 * other sections are read in the background, while there is still a network.
 */
export async function renewSection(
  id: string,
  sectionId: string,
  signal: AbortSignal,
): Promise<Inspection | undefined> {
  const isOpened = (one: Section) => one.sectionId === sectionId;
  const found = await renewerOf(inspections, readWith(isOpened))(id, signal);
  if (found) void quietly(readOtherSections(found));
  return found;
}

/** These reads run one after the other, so that none is repeated when the user opens the next section. */
let reading: Promise<unknown> = Promise.resolve();

/** Continues when the user leaves the page. */
function readOtherSections({ serviceRequestId: id, sections }: Inspection): Promise<unknown> {
  const signal = stay();
  const read = () =>
    startRun('record', (run) => loadRecords(run, sectionRows(id, sections), SECTIONS), { signal });
  return (reading = reading.then(read, read));
}
