/**
 * Runs `work` for every element, at most `limit` at a time, and returns the results in the order of the
 * list. After a failure, or once the signal aborts, nothing more is started; the promise rejects when all
 * running work has ended.
 */
export async function pMap<T, R>(
  list: readonly T[],
  work: (element: T, index: number) => Promise<R>,
  limit: number,
  signal?: AbortSignal,
): Promise<R[]> {
  const results: R[] = [];
  /** Shared by all workers: each takes the next element. */
  const remaining = list.entries();
  const failures: unknown[] = [];

  async function worker(): Promise<void> {
    for (const [index, element] of remaining) {
      if (failures.length > 0) return;
      try {
        signal?.throwIfAborted();
        results[index] = await work(element, index);
      } catch (error) {
        failures.push(error);
      }
    }
  }
  await Promise.all(Array.from({ length: limit }, worker));
  if (failures.length > 0) throw failures[0] as Error;
  return results;
}
