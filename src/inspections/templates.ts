/**
 * The templates that new inspections are made from, kept on the device with the list of them: only new
 * and changed ones are read, and those that the server has dropped go.
 */
import { getReadReq } from '../core/requests/builders.ts';
import { getPMO } from '../core/session/session.ts';
import { getKV, keysUnder } from '../core/store/store.ts';
import { decodeJSON } from '../core/store/stored.ts';
import { flag, id, isList, list, overlay, record, text } from '../core/text/decode.ts';
import { renewList } from '../sync/engine/fresh.ts';
import { keptList, type KeptSource } from '../sync/engine/kept-list.ts';
import { loadList, type Row } from '../sync/engine/lists.ts';
import type { Run } from '../sync/engine/run.ts';
import { decodeQuestion } from './question.ts';

export type Template = ReturnType<typeof decodeTemplate>;

export interface TemplateRow extends Row {
  readonly name: string;
  /** Its questions are asked section by section. */
  readonly isDynamic: boolean;
  readonly isForTenant: boolean;
}

const READ = { qorBT: 'OB', json: 'T', subTT: 'GetInspectionTemplates' };

const listKey = () => `inspectionTemplates_${getPMO().id}`;
const key = (templateId: string) => `inspTemplate_${getPMO().id}_${templateId}`;

const TEMPLATES: KeptSource<TemplateRow> = {
  ...keptList(
    listKey,
    (row) => {
      const fields = record(row);
      return {
        id: id(fields['templateId']),
        code: id(fields['fcode']),
        name: text(fields['templateName']),
        isDynamic: flag(fields['isDynamicInspection']),
        isForTenant: flag(fields['isTenantInspection']),
      };
    },
    async (templateId) => [key(templateId)],
  ),
  request: () => getReadReq({ ...READ, ids_only: 1 }),
  subject: 'Inspection Templates.',
  doing: 'Loading inspection template',
  recordKey: key,
  async load(row, run) {
    const { text: reply } = await run.read(
      getReadReq({ ...READ, qrid: row.id }),
      `Inspection Templates ${row.id}`,
      // An inspection that is made of one without questions could be completed at once.
      ({ data }) =>
        list(data, record).find(({ bodyQuestions }) => row.isDynamic || isList(bodyQuestions)),
    );
    return [[key(row.id), reply, row.code]];
  },
};

export const loadInspectionTemplates = (run: Run) => loadList(run, TEMPLATES);

/** Users hardly ever see them change, and want to make a new inspection whatever waits. */
export function renewTemplates(): Promise<void> {
  return renewList(listKey(), loadInspectionTemplates, { always: true });
}

/** Those that can be used: their copies are on the device. */
export const templates = {
  /** Whatever changes here changes the list: it is stored last. */
  get keys(): readonly string[] {
    return [listKey()];
  },
  async read(): Promise<readonly TemplateRow[]> {
    const [rows, [stored = []]] = await Promise.all([TEMPLATES.read(), keysUnder([key('')])]);
    const here = new Set(stored);
    return rows.filter((row) => here.has(key(row.id)));
  },
};

export async function readTemplate(templateId: string): Promise<Template | undefined> {
  const [template] = list(record(decodeJSON(await getKV(key(templateId))))['data'], decodeTemplate);
  return template;
}

function decodeTemplate(value: unknown) {
  const fields = record(value);
  return overlay(fields, {
    templateId: id(fields['templateId']),
    isTenantInspection: flag(fields['isTenantInspection']),
    headerQuestions: list(fields['headerQuestions'], decodeQuestion),
    bodyQuestions: list(fields['bodyQuestions'], decodeQuestion),
  });
}
