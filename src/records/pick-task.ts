/** A PM task for another record to refer to. The module that has them offers the way to choose one. */
export interface PickedTask {
  readonly id: string;
  readonly name: string;
}

type PickTask = () => Promise<PickedTask | undefined>;

let pick: PickTask = async () => undefined;

export function offerPickTask(way: PickTask): void {
  pick = way;
}

/** Undefined when the user leaves without one. */
export function pickTask(): Promise<PickedTask | undefined> {
  return pick();
}
