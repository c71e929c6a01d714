/** Opens the record whose clock runs. */
import { commit } from '../core/store/store.ts';
import { nalert } from '../kit/dialogs.ts';
import { open } from '../records/modules.ts';
import { pause, readClocks } from './clocks.ts';

const PAUSED =
  'Its timer is paused now and keeps its time, so that you can start another one. Its hours can’t be committed unless it can be opened again.';

export async function switchToRunning(): Promise<void> {
  const running = (await readClocks()).find(({ status }) => status === 'running');
  if (!running) return;
  if ((await open(running.module, running.id, { backHere: true })) === 'opened') return;
  // `open` has said why it fails. The clock is paused, since no other can start while it runs.
  await commit(pause(running.id));
  await nalert(PAUSED);
}
