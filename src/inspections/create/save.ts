/** A new inspection: what the server is told, and what is there to work on until it has answered. */
import { addition } from '../../core/queue/touched-parts.ts';
import { formatDateQor } from '../../core/text/dates.ts';
import { getPMO } from '../../core/session/session.ts';
import { addMyTasksItem } from '../../records/stored-tasks.ts';
import type { New } from '../../records/new-record.ts';
import { decodeInspection, isCreatedByServer, toTask, type Inspection } from '../inspection.ts';
import type { Template } from '../templates.ts';
import type { Form } from './form.ts';
import { copyOf, goByKeys } from './template-copy.ts';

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
    fcode: '0',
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
  const isHere = !isCreatedByServer(inspection);
  return {
    record: isHere
      ? {
          ...inspection,
          headerQuestions: goByKeys(headerQuestions),
          bodyQuestions: goByKeys(bodyQuestions),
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
    alongside: () => (isHere ? [addMyTasksItem(toTask(inspection))] : []),
  };
}
