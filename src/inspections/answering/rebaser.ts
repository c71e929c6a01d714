/**
 * Reads what an inspection has on the server, before Pass All or a completion is sent: the answers of colleagues,
 * in a dynamic inspection those of the section `qsid`, and whether it is still open.
 */
import { CONST } from '../../core/constants.ts';
import type { Rebaser } from '../../core/queue/sending/rebase.ts';
import { getReadReq } from '../../core/requests/builders.ts';
import { list, record } from '../../core/text/decode.ts';
import { serviceRequestRebaser } from '../../records/rebaser.ts';
import { referenceParameters, serviceRequest } from '../../records/reference.ts';
import { INSPECTIONS, WITH_SECTIONS } from '../loaders.ts';
import { decodeQuestion } from '../question.ts';
import { inspections } from '../repository.ts';
import { unanswered } from './passing.ts';

const READ = { qorBT: 'OB', json: 'T' };
const ofRecord = serviceRequestRebaser(inspections, INSPECTIONS);
const ofDynamic = serviceRequestRebaser(inspections, { ...INSPECTIONS, ...WITH_SECTIONS });

export const rebaser: Rebaser = {
  ...ofRecord,
  request: (id, base) => {
    const { qsid, isDynamicInspection } = base;
    if (!qsid) return (isDynamicInspection ? ofDynamic : ofRecord).request(id, base);
    const section = { ...READ, subTT: 'GetSectionQuestions', qsid };
    const request = getReadReq({ ...section, ...referenceParameters(serviceRequest(id)) });
    return { ...request, timeout: CONST.HALF_MINUTE };
  },
  isMissing: (reply, ...asked) =>
    !reply['sectionQuestions'] && ofRecord.isMissing!(reply, ...asked),
  parametersFrom(reply, id, own) {
    if (own['fsbmt'] === 'submitAnswersComplete') return ofRecord.parametersFrom(reply, id, own);
    const { data, sectionQuestions } = reply;
    const [inspection] = list(data, record);
    const questions = sectionQuestions ?? inspection?.['bodyQuestions'];
    return questions ? unanswered(list(questions, decodeQuestion), own) : undefined;
  },
};
