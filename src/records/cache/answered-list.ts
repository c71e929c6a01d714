/**
 * What the server has answered to a question that the user has put together, such as the tasks of one
 * building. The device keeps the last answer with its question, and has none for any other.
 */
import type { Step, Steps } from '../../core/store/store.ts';
import { getCodes } from '../../core/store/codes.ts';
import { Stored } from '../../core/store/stored.ts';
import { list, record, text } from '../../core/text/decode.ts';
import type { Identified } from '../reference.ts';
import type { Watched } from '../watch.ts';

interface Answer<R> {
  readonly question: string;
  readonly data: readonly R[];
}

export type AnsweredList<R extends Identified> = ReturnType<typeof answeredList<R>>;

export function answeredList<R extends Identified>(
  key: () => string,
  decodeRow: (row: unknown) => R,
) {
  const stored = new Stored<Answer<R> | undefined>(
    key,
    (json) => {
      const { question, data } = record(json);
      return { question: text(question), data: list(data, decodeRow) };
    },
    undefined,
  );
  const ids = async () =>
    (await stored.read())?.data.map(({ serviceRequestId }) => serviceRequestId) ?? [];

  return {
    get key(): string {
      return stored.key;
    },
    ids,
    known: ids,
    /** Undefined while the last question was another one; what was read stays, whatever another window asks. */
    to(question: string): Watched<readonly R[] | undefined> {
      let rows: readonly R[] | undefined;
      return {
        get keys() {
          return [stored.key];
        },
        async read() {
          const answer = await stored.read();
          if (answer?.question === question) rows = answer.data;
          return rows;
        },
      };
    },
    async code(question: string): Promise<string | undefined> {
      const [answer, [code]] = await Promise.all([stored.read(), getCodes([stored.key])]);
      return answer?.question === question ? code : undefined;
    },
    keep(question: string, data: readonly R[], code: string): Steps {
      return [[stored.key, JSON.stringify({ question, data } satisfies Answer<R>), code]];
    },
    /** The step that takes a record off before the server does. */
    without({ serviceRequestId: id }: Pick<R, 'serviceRequestId'>): Step {
      return stored.step((answer) => {
        if (!answer?.data.some(({ serviceRequestId }) => serviceRequestId === id)) return answer;
        const data = answer.data.filter(({ serviceRequestId }) => serviceRequestId !== id);
        return { ...answer, data };
      });
    },
  };
}
