/** Changes for tests: comments, unless the test says otherwise. */
import { getCalls } from '../core/queue/queue.ts';
import { addition } from '../core/queue/touched-parts.ts';
import { getPropsReq, type ChangeParameters, type QueuedWrite } from '../core/queue/write.ts';

/** A change as an editor makes it. */
export const aChange = (parameters: Partial<ChangeParameters> = {}) => ({
  parameters: { fsbmt: 'submitComment' as const, ...parameters },
  touches: addition('comment'),
});

/** A change as the queue stores it. */
export const changeReq = (
  parameters: Partial<ChangeParameters> = {},
  options: Partial<QueuedWrite> = {},
): QueuedWrite => {
  const { touches, ...change } = aChange(parameters);
  return { ...getPropsReq(change.parameters, { module_name: 'workorders', touches }), ...options };
};

/** The parameters of all calls in the queue. */
export const queuedParameters = async () =>
  (await getCalls()).map(({ write }) => write!.parameters);
