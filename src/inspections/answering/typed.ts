/**
 * What the user has typed and not saved, a draft for each section of an inspection: neither a restart nor
 * a closed section loses it.
 */
import { keysUnder, onChanged, type StoreOps } from '../../core/store/store.ts';
import type { Answers } from '../../forms/question.ts';
import { draft, saveOnce, storeKeyOf, type Draft } from '../../kit/drafts.ts';
import type { Editor } from '../editor/section.ts';

export async function typedAnswers({ draftKey, signal, redraw }: Editor) {
  const beginning = `${draftKey}_answers_`;
  const drafts = new Map<string, Draft<Answers>>();
  const opening = new Map<string, Promise<unknown>>();

  function open(sectionId: string): Promise<unknown> {
    const opened =
      opening.get(sectionId) ??
      draft<Answers>(beginning + sectionId, {}, signal).then((typed) =>
        drafts.set(sectionId, typed),
      );
    opening.set(sectionId, opened);
    return opened;
  }

  async function sectionsLeft(): Promise<readonly string[]> {
    const [keys = []] = await keysUnder([storeKeyOf(beginning)]);
    return keys.map((key) => key.slice(storeKeyOf(beginning).length));
  }

  // What was saved or given up in another window would go over newer answers from here.
  onChanged((keys, elsewhere) => {
    const theirs = [...drafts.values()].filter(({ storeKey }) => keys.includes(storeKey));
    if (!elsewhere || theirs.length === 0) return;
    void Promise.all(theirs.map((typed) => typed.renew())).then(redraw);
  }, signal);

  return {
    /** The sections in which something was left before. */
    left: await sectionsLeft(),
    /** Undefined for a moment: what was left there is being read. */
    in(sectionId: string): Draft<Answers> | undefined {
      if (!opening.has(sectionId)) void open(sectionId).then(redraw);
      return drafts.get(sectionId);
    },
    open,
    /** Brings what was left anywhere. Not before it is needed: a section may be open on a page of its own. */
    async gather(): Promise<void> {
      await Promise.all((await sectionsLeft()).map(open));
    },
    /** What is typed there. */
    of: (sectionId: string): Answers => drafts.get(sectionId)?.value ?? {},
    /** The sections in which something is typed. */
    unsaved: (): readonly string[] =>
      [...drafts].flatMap(([sectionId, typed]) => (typed.isUnsaved ? sectionId : [])),
    /** For answers that were given in another way. */
    drop(sectionId: string, answers: Answers): void {
      const none = Object.keys(answers).map((id) => [id, undefined]);
      drafts.get(sectionId)?.change(Object.fromEntries(none) as Answers);
    },
    /** The names of all drafts. */
    keys: (): readonly string[] => [...drafts.keys()].map((sectionId) => beginning + sectionId),
    /** Takes what is typed there now, to be let go of with the transaction that saves it, and after that. */
    take(sectionIds: readonly string[] = [...drafts.keys()]) {
      const taken = sectionIds.flatMap((sectionId) => {
        const typed = drafts.get(sectionId);
        return typed ? { sectionId, typed, value: typed.value } : [];
      });
      return {
        /** `told` are the sections of which the server is told something new; false when the user doesn't want it. */
        save(told: readonly string[], work: (removal: StoreOps) => Promise<unknown>) {
          const isTold = ({ sectionId }: { readonly sectionId: string }) =>
            told.includes(sectionId);
          const others = taken.filter((one) => !isTold(one)).map(({ typed }) => typed.removal);
          return saveOnce(
            taken.filter(isTold).map(({ typed }) => typed),
            (removal) => work([...others, ...removal]),
          );
        },
        discard: () => Promise.all(taken.map(({ typed, value }) => letGo(typed, value))),
      };
    },
  };
}

/** What has been typed since it was taken stays, and nothing else: it would hide what others answer. */
async function letGo(typed: Draft<Answers>, taken: Answers): Promise<void> {
  const same = Object.keys(taken).filter((id) => typed.value[id] === taken[id]);
  typed.change(Object.fromEntries(same.map((id) => [id, undefined])) as unknown as Answers);
  if (!typed.isUnsaved) await typed.discard();
}
