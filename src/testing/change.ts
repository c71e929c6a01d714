/** For tests of whatever happens to changes: comments, unless the test says what they tell. */
import { getCalls } from '../core/queue/queue.ts';
import { addition } from '../core/queue/touched-parts.ts';
import { getPropsReq, type ChangeParameters, type QueuedWrite } from '../core/queue/write.ts';

/** As an editor makes it. */
export const aChange = (parameters: Partial<ChangeParameters> = {}) => ({
  parameters: { fsbmt: 'submitComment' as const, ...parameters },
  touches: addition('comment'),
});

/** As the queue keeps it. */
export const changeReq = (
  parameters: Partial<ChangeParameters> = {},
  options: Partial<QueuedWrite> = {},
): QueuedWrite => {
  const { touches, ...change } = aChange(parameters);
  return { ...getPropsReq(change.parameters, { module_name: 'workorders', touches }), ...options };
};

/** What the server will be told by all that waits. */
export const told = async () => (await getCalls()).map(({ call }) => call!.parameters);
