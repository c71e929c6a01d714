/** Asks for the user's consent before their position is read; once for each session. */
import { makeCall } from '../../core/queue/queue.ts';
import { getPropsReq } from '../../core/queue/write.ts';
import { getPMO, updatePMO } from '../../core/session/session.ts';
import { fragment } from '../../kit/markup.ts';
import './agreement.css';
import markup from './agreement.html?raw';

/** Whether the position may be used; asks the user unless they have agreed before. */
export async function agreeToPosition(): Promise<boolean> {
  if (getPMO().hasGeolocationAgreement) return true;
  if (!(await ask())) return false;
  const parameters = {
    subTT: 'DeviceAgreement',
    fsbmt: 'DeviceAgreement',
    tz: Date.now(),
  } as const;
  await makeCall(getPropsReq(parameters, { module_name: 'global', touches: 'consent' }));
  await updatePMO({ hasGeolocationAgreement: true });
  return true;
}

async function ask(): Promise<boolean> {
  const dialog = fragment(markup).querySelector('dialog')!;
  document.body.append(dialog);
  dialog.showModal();
  await new Promise((resolve) => dialog.addEventListener('close', resolve, { once: true }));
  dialog.remove();
  return dialog.returnValue === 'agree';
}
