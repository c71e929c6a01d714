/** Asks before a clock is discarded with time that was never committed as labor. */
import type { StoreOps } from '../core/store/store.ts';
import { agreesToLose } from '../kit/dialogs.ts';
import { toHHMM } from '../core/text/hours.ts';
import { secondsOf, type Clock } from './clock.ts';
import { discard } from './clocks.ts';

/** The operations that discard the clock; undefined if the user would rather keep its time. */
export async function confirmDiscard(clock: Clock | undefined): Promise<StoreOps | undefined> {
  if (!clock || clock.status === 'commited') return [];
  const time = toHHMM(Math.floor(secondsOf(clock, Date.now()) / 60));
  const question = `The ${time} on this timer will be lost.`;
  return (await agreesToLose(question, ['Cancel', 'Discard'])) ? discard(clock.id) : undefined;
}
