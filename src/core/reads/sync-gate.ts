/**
 * Keeps a load from starting again too soon. Whoever loads asks `canStartLoad(name)`, says false
 * when it starts and true when it has ended, whatever came of it.
 */
import { CONST } from '../constants.ts';
import { getPMO } from '../session/session.ts';

const loads = new Map<string, { canStart: boolean; lastRun?: number }>();
let editing = false;

/** An open editor always gets its record. */
export function setEditorOpen(open: boolean): void {
  editing = open;
}

export function canStartLoad(name: string): boolean;
export function canStartLoad(name: string, value: boolean): void;
export function canStartLoad(name: string, value?: boolean): boolean | void {
  const load = loads.get(name);
  if (value !== undefined) {
    loads.set(name, { ...load, canStart: value, ...(!value && { lastRun: Date.now() }) });
    return;
  }
  if (editing || load?.lastRun === undefined) return true;
  const { syncMode, pollingInterval } = getPMO();
  const isDue = Math.abs(Date.now() - load.lastRun) > pollingInterval * CONST.ONE_MINUTE;
  return syncMode === 'AUTO' ? pollingInterval === 0 || isDue : load.canStart || isDue;
}
