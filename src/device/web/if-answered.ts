/** In milliseconds. */
const TIMEOUT = 2000;

/** Undefined if the browser fails to answer, or doesn't answer in time: some never do. */
export function ifAnswered<T>(answer: Promise<T>): Promise<T | undefined> {
  const timeout = new Promise<undefined>((resolve) => {
    setTimeout(resolve, TIMEOUT);
  });
  return Promise.race([answer.catch(() => undefined), timeout]);
}
