/**
 * Runs `work` for every element with at most `limit` under way, and answers the results in the
 * order of the list. The first failure, or the signal, ends it: nothing more is started.
 */
export async function pMap<T, R>(
  list: readonly T[],
  work: (element: T) => Promise<R>,
  limit: number,
  signal?: AbortSignal,
): Promise<R[]> {
  const results: R[] = [];
  const rest = list.entries();
  let failed = false;

  async function lane(): Promise<void> {
    for (const [index, element] of rest) {
      if (failed) return;
      signal?.throwIfAborted();
      try {
        results[index] = await work(element);
      } catch (error) {
        failed = true;
        throw error;
      }
    }
  }
  await Promise.all(Array.from({ length: limit }, lane));
  return results;
}
