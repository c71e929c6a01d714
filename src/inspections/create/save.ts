/** Creates an inspection: the call for the server, and the record to work on until the server answers. */
import { addition } from '../../core/queue/touched-parts.ts';
import { formatDateQor } from '../../core/text/dates.ts';
import { getPMO } from '../../core/session/session.ts';
import { addMyTasksItem } from '../../records/stored-tasks.ts';
import type { New } from '../../records/new-record.ts';
import { decodeInspection, isCreatedByServer, toTask, type Inspection } from '../inspection.ts';
import type { Template } from '../templates.ts';
import type { Form } from './form.ts';
import { copyOf, withKeysAsIds } from './template-copy.ts';

export function newInspectionOf(
  { name, building, assignee, tenant, template: row }: Form,
  template: Template,
  placeholder: string,
): New<Inspection> {
  const copy = copyOf(template);
  const { lprty, username, pmoName } = getPMO();
  const { headerQuestions, bodyQuestions, ...flags } = copy;
  const inspection = decodeInspection({
    ...flags,
    serviceRequestId: placeholder,
    externalMapping: placeholder,
    fcode: '',
    inspectionTitle: name,
    buildingId: building!.buildingId,
    buildingName: building!.buildingName,
    assignedTo: assignee.id,
    assignedToName: assignee.id === lprty ? username : assignee.name,
    status: 'Pending',
    dueDate: formatDateQor(new Date()),
    isDynamicInspection: row!.isDynamic,
    referToAs: tenant?.name ?? pmoName,
    ...(tenant && {
      tenantId: tenant.id,
      contactId: tenant.id,
      contact: tenant.name,
      contactType: 'Contact',
      isContactMessageable: true,
    }),
  });
  const isUsableNow = !isCreatedByServer(inspection);
  return {
    record: isUsableNow
      ? {
          ...inspection,
          headerQuestions: withKeysAsIds(headerQuestions),
          bodyQuestions: withKeysAsIds(bodyQuestions),
        }
      : inspection,
    writes: {
      parameters: {
        subTT: 'NewIns',
        fsbmt: 'createInspection',
        inspectionName: name,
        prm_assign_to: assignee.id,
        tenantId: tenant?.id ?? '',
        ids_only: 1,
      },
      touches: addition('record'),
      enclosed: { template: JSON.stringify(copy) },
    },
    alongside: () => (isUsableNow ? [addMyTasksItem(toTask(inspection))] : []),
  };
}
