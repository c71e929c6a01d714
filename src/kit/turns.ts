/**
 * Waits between a tap and its effect, such as a page that opens once the server has answered. The effect must
 * not come between the user and what they have turned to meanwhile.
 *
 *     if (await whileUserWaits(() => getIsOnline())) await transition('pageWOList', { list });
 */

/** The user waits for one thing at a time: what they tapped last. */
let latest = new AbortController();

/** To be called when the user turns to something else, such as another page or another tab within it. */
export function turn(): void {
  latest.abort();
}

/** For a wait that typing doesn't end: aborts once the user turns to another page, or waits for something else. */
export function beginWait(): AbortController {
  turn();
  return (latest = new AbortController());
}

/** Aborts once the user turns to another page, tab or button, or types. */
function beginFullWait(): AbortController {
  const wait = beginWait();
  for (const type of ['input', 'click']) {
    addEventListener(type, (event) => isTurn(event) && turn(), {
      capture: true,
      signal: wait.signal,
    });
  }
  return wait;
}

/**
 * Rejects with an `AbortError` once the user turns to another page, tab or button, or types. Work that ignores
 * the signal goes on then, but nothing comes of it here.
 */
export async function whileUserWaits<T>(work: (signal: AbortSignal) => Promise<T>): Promise<T> {
  const wait = beginFullWait();
  const { signal } = wait;
  const turned = new Promise<never>((_, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason as Error));
  });
  try {
    return await Promise.race([work(signal), turned]);
  } finally {
    wait.abort();
  }
}

/**
 * For what the user has entered, which is never given up. `hasTurned` says whether they have turned to something
 * else by the time it is done: then no dialog must interrupt them.
 */
export async function seeThrough<T>(
  work: Promise<T>,
): Promise<{ readonly result: T; readonly hasTurned: boolean }> {
  const wait = beginFullWait();
  try {
    const result = await work;
    return { result, hasTurned: wait.signal.aborted };
  } finally {
    wait.abort();
  }
}

function isTurn({ type, target }: Event): boolean {
  const element = target as Element;
  // The wait may have led to a question.
  if (element.closest('dialog')) return false;
  const button = element.closest('button, summary, a');
  // A button that is busy ignores taps: it may be the one whose effect is awaited.
  return type === 'input' || (button !== null && !button.hasAttribute('aria-busy'));
}
