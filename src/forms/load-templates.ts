/**
 * Keeps the forms of issues and incidents, and the templates that inspections are made from: only new
 * and changed ones are read, and those that the server has dropped go.
 */
import { getReadReq } from '../core/requests/builders.ts';
import { getPMO } from '../core/session/session.ts';
import { id, list, record } from '../core/text/decode.ts';
import { keptList, loadOptionalList, type KeptSource } from '../sync/engine/kept-list.ts';
import type { Row } from '../sync/engine/lists.ts';
import type { Run } from '../sync/engine/run.ts';
import { templateKey, templatesKey } from './templates.ts';

const FORMS = { qorBT: 'OB', json: 'T', subTT: 'GetFormTemplatesShared' };
const INSPECTIONS = { qorBT: 'OB', json: 'T', subTT: 'GetInspectionTemplates' };

/** A form is asked for by a type that it belongs to; one that belongs to none can't be had. */
interface FormRow extends Row {
  readonly type: string | undefined;
}

const FORM_TEMPLATES: KeptSource<FormRow> = {
  ...keptList(
    templatesKey,
    (row) => {
      const { templateId, fcode, categoryIssueIds } = record(row);
      const [type] = list(categoryIssueIds, id);
      return { id: id(templateId), code: type ? id(fcode) : '', type };
    },
    async (templateId) => [templateKey(templateId)],
  ),
  request: () => getReadReq({ ...FORMS, ids_only: 1 }),
  subject: 'Form Templates.',
  doing: 'Loading form template',
  recordKey: templateKey,
  async load(row, run) {
    if (!row.type) return [];
    const { text } = await run.read(
      getReadReq({ ...FORMS, id_issue: row.type }),
      `Form Template for Issue ${row.type}`,
      ({ data }) => list(data, record)[0],
    );
    return [[templateKey(row.id), text, row.code]];
  },
};

const inspectionKey = (templateId: string) => `inspTemplate_${getPMO().id}_${templateId}`;

const INSPECTION_TEMPLATES: KeptSource<Row> = {
  ...keptList(
    () => `inspectionTemplates_${getPMO().id}`,
    (row) => ({ id: id(record(row)['templateId']), code: id(record(row)['fcode']) }),
    async (templateId) => [inspectionKey(templateId)],
  ),
  request: () => getReadReq({ ...INSPECTIONS, ids_only: 1 }),
  subject: 'Inspection Templates.',
  doing: 'Loading inspection template',
  recordKey: inspectionKey,
  async load(row, run) {
    const { text } = await run.read(
      getReadReq({ ...INSPECTIONS, qrid: row.id }),
      `Inspection Templates ${row.id}`,
      ({ data }) => list(data, record)[0],
    );
    return [[inspectionKey(row.id), text, row.code]];
  },
};

export const loadIncidentTemplates = (run: Run) => loadOptionalList(run, FORM_TEMPLATES);
export const loadInspectionTemplates = (run: Run) => loadOptionalList(run, INSPECTION_TEMPLATES);
