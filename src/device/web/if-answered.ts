/** In milliseconds. */
const PATIENCE = 2000;

/** For what a browser may fail to tell, or never tell, while somebody waits who can do without it. */
export function ifAnswered<T>(answer: Promise<T>): Promise<T | undefined> {
  const late = new Promise<undefined>((resolve) => {
    setTimeout(resolve, PATIENCE);
  });
  return Promise.race([answer.catch(() => undefined), late]);
}
