/** A broadcast's faults, and the parameters of its request. */
import type { ChangeParameters } from '../../core/queue/write.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { firstFault, type Fault } from '../../kit/controls/fault.ts';
import { MOST_PROMPTS, withWords, type Form } from './broadcast.ts';

/** What to mend first, in the order of the form. */
export function faultIn(form: Form): Fault | undefined {
  const { building, group, isGroupGone, addresses, subject, message } = form;
  const { byEmail, bySMS, byFax, byPhone, isAnnounced } = form;
  const isDelivered = byEmail || bySMS || byFax || byPhone || isAnnounced;
  const write = subject || message ? 'btnEditMessage' : 'btnCreateMessage';
  return firstFault([
    [!building, STRINGS.SELECT_BUILDING, 'ddSendBrBuilding'],
    [!group && addresses.length === 0, STRINGS.SELECT_GROUP, 'ddSendBrGroup'],
    [isGroupGone, STRINGS.GROUP_GONE, 'ddSendBrGroup'],
    [!isDelivered, STRINGS.SELECT_DELIVERY_OPT, 'chkDeliveryEmail'],
    [!subject.trim(), STRINGS.PROVIDE_SUBJ, write],
    [!message.trim(), STRINGS.PROVIDE_MSG, write],
  ]);
}

export function parametersOf(form: Form): ChangeParameters {
  const { building, group, addresses, photo, isTracked } = form;
  const prompts = withWords(form.prompts).map((prompt) => prompt.trim());
  const if1 = (isTicked: boolean) => (isTicked ? '1' : '');
  return {
    md: 'e',
    fsbmt: 'sendBcast',
    phototyp: 'T',
    v: 'new',
    bcsender: '',
    bcsubj: form.subject,
    bctext: form.message,
    bcrr: 'true',
    bcXRecips: addresses.join(','),
    group: group?.id ?? 0,
    id_site: building!.buildingId,
    email: if1(form.byEmail),
    fax: if1(form.byFax),
    text: if1(form.bySMS),
    phone: if1(form.byPhone),
    isEmergency: if1(isTracked),
    announceKM: if1(form.isAnnounced),
    submitAttach: photo ? 'Attach' : '',
    numNewAttach: photo ? 1 : 0,
    ...Object.fromEntries(
      Array.from({ length: MOST_PROMPTS }, (_, index) => [`r${index + 1}`, prompts[index] ?? '']),
    ),
    ...(photo && {
      dfileupload: '',
      dfiletype: 'upload',
      my_files1: photo.slice(photo.lastIndexOf('/') + 1),
    }),
  };
}
