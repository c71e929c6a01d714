/** Templates of inspections: the list with its change codes, and one whole. */
import type { InspectionTemplate } from '../data/inspection-templates.ts';
import { listReply } from './lists.ts';
import type { Asked } from './route.ts';
import { sentFlag } from './wire.ts';

export function listInspectionTemplates({ data, parameters }: Asked): object {
  const { inspectionTemplates } = data;
  if (parameters.get('ids_only') === '1') return listReply(data, inspectionTemplates, templateRow);
  const id = Number(parameters.get('qrid'));
  const asked = inspectionTemplates.filter((template) => template.id === id);
  return listReply(data, asked, templateRecord);
}

function templateRow({ id, code, name, isTenantInspection }: InspectionTemplate): object {
  return {
    templateId: id,
    templateName: name,
    fcode: code,
    isDynamicInspection: false,
    isTenantInspection: sentFlag(id, isTenantInspection),
  };
}

function templateRecord(template: InspectionTemplate): object {
  const questions = Object.entries(template.sections).flatMap(([section, texts], index) =>
    texts.map((text) => ({ section, sectionId: index + 1, text })),
  );
  return {
    ...templateRow(template),
    largeInspection: false,
    includeBuildingName: true,
    includeBuildingAddress: true,
    includeHeaderTenantName: template.isTenantInspection,
    isScoredInpsection: false,
    isAllowCompletionWithOpenWO: true,
    headerQuestions: [
      questionRecord(template.id * 100, { text: 'Weather', inputType: 'singleLineResponse' }),
    ],
    bodyQuestions: questions.map((question, index) =>
      questionRecord(template.id * 100 + index + 1, {
        ...question,
        inputType: 'singleAnswerRadio',
        isRequired: true,
        options: ANSWERS.map((answer, place) => ({ id: place + 1, ...answer })),
      }),
    ),
  };
}

const ANSWERS = [
  { title: 'Pass' },
  { title: 'Fail', hasPrompt: true, promptText: 'What is wrong?', promptWoCreate: true },
  { title: 'N/A', allowNA: true },
];

function questionRecord(id: number, question: object): object {
  return { inputId: `q_${id}`, answerId: '', value: '', isRequired: false, ...question };
}
