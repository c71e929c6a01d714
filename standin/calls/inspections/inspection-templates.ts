/** Templates of inspections: a list with their change codes, and one whole template. */
import type { InspectionTemplate } from '../../data/inspections/inspection-templates.ts';
import { makeQuestions } from '../../data/inspections/inspections.ts';
import { questionRecord } from './inspection-questions.ts';
import { listReply } from '../lists.ts';
import type { Asked } from '../route.ts';
import { sentFlag } from '../wire.ts';

export function listInspectionTemplates({ data, parameters }: Asked): object {
  const { inspectionTemplates } = data;
  if (parameters.get('ids_only') === '1') return listReply(data, inspectionTemplates, templateRow);
  const id = Number(parameters.get('qrid'));
  const asked = inspectionTemplates.filter((template) => template.id === id);
  return listReply(data, asked, templateRecord);
}

function templateRow({
  id,
  code,
  name,
  isDynamic,
  isTenantInspection,
}: InspectionTemplate): object {
  return {
    templateId: id,
    templateName: name,
    fcode: code,
    isDynamicInspection: isDynamic,
    isTenantInspection: sentFlag(id, isTenantInspection),
  };
}

function templateRecord(template: InspectionTemplate): object {
  const { header, sections } = makeQuestions(template, template.id);
  return {
    ...templateRow(template),
    ...templateFlags(template),
    headerQuestions: header.map((question) => questionRecord(question)),
    bodyQuestions: sections.flatMap((section) =>
      section.questions.map((question) => questionRecord(question, section)),
    ),
  };
}

export function templateFlags({
  isTenantInspection,
}: Pick<InspectionTemplate, 'isTenantInspection'>) {
  return {
    includeBuildingName: true,
    includeBuildingAddress: true,
    includeHeaderTenantName: isTenantInspection,
    isScoredInpsection: false,
    isAllowCompletionWithOpenWO: true,
  };
}
