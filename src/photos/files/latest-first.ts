/** Runs a few downloads at a time. The latest request goes first, since the user is looking at that file. */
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
