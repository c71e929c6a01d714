/**
 * The templates for new inspections, stored on the device together with their list. Only new and changed ones
 * are read; those that the server no longer lists are removed.
 */
import { getReadReq } from '../core/requests/builders.ts';
import { getPMO } from '../core/session/session.ts';
import { getKV, keysUnder } from '../core/store/store.ts';
import { decodeJSON } from '../core/store/stored.ts';
import { changeCode, flag, id, isList, list, overlay, record, text } from '../core/text/decode.ts';
import { renewList } from '../sync/engine/fresh.ts';
import { keptList, type KeptSource } from '../sync/engine/kept-list.ts';
import { loadList, type Row } from '../sync/engine/load-list.ts';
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
        code: changeCode(fields['fcode']),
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
      // An inspection made from a template without questions could be completed at once.
      ({ data }) =>
        list(data, record).find(({ bodyQuestions }) => row.isDynamic || isList(bodyQuestions)),
    );
    return [[key(row.id), reply, row.code]];
  },
};

export const loadInspectionTemplates = (run: Run) => loadList(run, TEMPLATES);

/** Templates hardly ever change, and users want to create an inspection even while changes are unsent. */
export function renewTemplates(): Promise<void> {
  return renewList(listKey(), loadInspectionTemplates, { always: true });
}

/** The templates that can be used: those whose questions are on the device. */
export const templates = {
  /** The list is enough: after a load it is stored last. */
  get keys(): readonly string[] {
    return [listKey()];
  },
  async read(): Promise<readonly TemplateRow[]> {
    const [rows, [stored = []]] = await Promise.all([TEMPLATES.read(), keysUnder([key('')])]);
    const storedKeys = new Set(stored);
    return rows.filter((row) => storedKeys.has(key(row.id)));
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
