/**
 * Loads the forms for types of issues and incidents. Only new and changed ones are read; those that the
 * server no longer lists are removed.
 */
import { getReadReq } from '../core/requests/builders.ts';
import { changeCode, id, isList, list, listOfTexts, record } from '../core/text/decode.ts';
import { keptList } from '../sync/engine/kept-list.ts';
import { loadList, type ListSource, type Row } from '../sync/engine/load-list.ts';
import type { Run } from '../sync/engine/run.ts';
import { readTemplate, templateKey, templatesKey } from './templates.ts';

const FORMS = { qorBT: 'OB', json: 'T', subTT: 'GetFormTemplatesShared' };

/** Stored for a form that the server lists, but has nothing for. */
const EMPTY = { onStatus: '', questions: [] };

/** The server sends a form by one of its types; a form without types can't be read. */
interface FormRow extends Row {
  readonly type: string | undefined;
}

const FORM_TEMPLATES: ListSource<FormRow> = {
  ...keptList(
    templatesKey,
    (row) => {
      const { templateId, fcode, categoryIssueIds } = record(row);
      const [type] = listOfTexts(categoryIssueIds);
      return { id: id(templateId), code: type ? changeCode(fcode) : '', type };
    },
    async (templateId) => [templateKey(templateId)],
  ),
  request: () => getReadReq({ ...FORMS, ids_only: 1 }),
  subject: 'Form Templates.',
  doing: 'Loading form template',
  recordKey: templateKey,
  async load(row, run) {
    if (!row.type) return [];
    const { questions: known = [] } = (await readTemplate(row.id)) ?? {};
    const { text, value } = await run.read(
      getReadReq({ ...FORMS, id_issue: row.type }),
      `Form Template for Issue ${row.type}`,
      ({ data }) => {
        const forms = list(data, record);
        // A form without questions may come without the list; known questions aren't removed for that.
        const form = forms.find(({ questions }) => isList(questions));
        return form ?? (known.length > 0 ? undefined : (forms[0] ?? EMPTY));
      },
    );
    const kept = value === EMPTY ? JSON.stringify({ data: [EMPTY] }) : text;
    return [[templateKey(row.id), kept, row.code]];
  },
};

export const loadIncidentTemplates = (run: Run) => loadList(run, FORM_TEMPLATES);
