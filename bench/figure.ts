/** A line of the table: what the client needs, beside a baseline that does only the unavoidable work. */
export interface Figure {
  readonly name: string;
  readonly unit: string;
  readonly value: number;
  readonly baseline: number;
}

export const figure = (name: string, unit: string, value: number, baseline: number): Figure => ({
  name,
  unit,
  value,
  baseline,
});

type Measure = () => Promise<number>;

/** Measures both by turns, so that whatever slows the machine slows both, and takes the medians. */
export async function compare(
  name: string,
  measures: { readonly value: Measure; readonly baseline: Measure },
  rounds = 9,
): Promise<Figure> {
  const values: number[] = [];
  const baselines: number[] = [];
  // The first round warms up and doesn't count.
  for (let round = 0; round <= rounds; round++) {
    values.push(await measures.value());
    baselines.push(await measures.baseline());
  }
  return { name, unit: 'ms', value: median(values), baseline: median(baselines) };
}

/** The milliseconds that the work takes. */
export async function time(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** The median of all rounds but the first, which warms up. */
export function median(measured: readonly number[]): number {
  const sorted = measured.slice(1).toSorted((a, b) => a - b);
  return sorted[Math.floor(sorted.length / 2)]!;
}
