/** A few at a time; of those that wait, the latest goes first: it is what the user looks at now. */
const AT_ONCE = 4;

let running = 0;
const waiting: (() => void)[] = [];

export async function latestFirst<T>(work: () => Promise<T>, atOnce = AT_ONCE): Promise<T> {
  if (running < atOnce) running += 1;
  else await new Promise<void>((go) => waiting.push(go));
  try {
    return await work();
  } finally {
    const next = waiting.pop();
    if (next) next();
    else running -= 1;
  }
}
