/** The words on a module's tile about a list, once the list was loaded. */
import { watch, type Watched } from './watch.ts';

export const tileSummary =
  <Row>(
    source: Watched<readonly Row[] | undefined>,
    inWords: (rows: readonly Row[]) => string,
  ): ((say: (words: string) => void, signal: AbortSignal) => Promise<void>) =>
  (say, signal) =>
    watch(source, (rows) => say(rows ? inWords(rows) : ''), signal);

export const sayAssigned = ({ length }: readonly unknown[]): string =>
  `${length || 'None'} assigned to you`;
