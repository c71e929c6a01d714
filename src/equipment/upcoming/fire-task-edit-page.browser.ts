import { expect, test, vi } from 'vitest';
import { getCalls, getRefusedCalls, sendAgain } from '../../core/queue/queue.ts';
import { registerPages, resetTo } from '../../kit/pages.ts';
import { startClient } from '../../testing/client.ts';
import { untilNoneWaits } from '../../testing/refusals.ts';
import { fire, plannedFor, renewPlanned } from './upcoming.ts';

registerPages({ pageFireTaskEdit: () => import('./fire-task-edit-page.ts') });

const PUMP = { id: '71', buildingId: '5' };

test('a task that is sent once more after a refusal can’t be fired a second time', async () => {
  let [isLocked, isOnline, isIssued] = [true, true, false];
  await startClient({
    server({ subTT, fsbmt }) {
      if (!isOnline) return undefined;
      if (subTT === 'GetUpcomingTasks') return { data: isIssued ? [{ id: 2 }] : [{ id: 1 }] };
      if (fsbmt) isIssued = !isLocked;
      return { success: !fsbmt || !isLocked };
    },
  });
  await renewPlanned(PUMP);
  const [task] = (await plannedFor(PUMP).read())!;
  await fire(PUMP, task!);
  await untilNoneWaits();
  await renewPlanned(PUMP);
  async function opensWith(words: RegExp): Promise<void> {
    await resetTo(['pageFireTaskEdit', { ...PUMP, task: task! }]);
    const actions = () => document.querySelector<HTMLElement>('#fireTaskActions')!.innerText;
    await vi.waitFor(() => expect(actions()).toMatch(words));
  }
  await opensWith(/Refused/);

  [isLocked, isOnline] = [false, false];
  await sendAgain((await getRefusedCalls())[0]!.reqId);
  await opensWith(/^Fired$/);
  isOnline = true;
  await untilNoneWaits();
  expect(await getCalls()).toEqual([]);
  await renewPlanned(PUMP);
  await opensWith(/^Fired$/);
});
