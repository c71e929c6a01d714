/**
 * Runs `work` for every element with at most `limit` under way, and answers the results in the order
 * of the list. After a failure, or once the signal ends, nothing more is started; it fails as soon as
 * all that was under way has ended.
 */
export async function pMap<T, R>(
  list: readonly T[],
  work: (element: T, index: number) => Promise<R>,
  limit: number,
  signal?: AbortSignal,
): Promise<R[]> {
  const results: R[] = [];
  const rest = list.entries();
  const failures: unknown[] = [];

  async function lane(): Promise<void> {
    for (const [index, element] of rest) {
      if (failures.length > 0) return;
      try {
        signal?.throwIfAborted();
        results[index] = await work(element, index);
      } catch (error) {
        failures.push(error);
      }
    }
  }
  await Promise.all(Array.from({ length: limit }, lane));
  if (failures.length > 0) throw failures[0] as Error;
  return results;
}
