/**
 * The unsaved answers to an inspection, one draft for each section. They survive a restart and a closed
 * section.
 */
import { keysUnder, onChanged, type StoreOps } from '../../core/store/store.ts';
import type { Answers } from '../../forms/question.ts';
import { draft, saveOnce, storeKeyOf, type Draft } from '../../kit/drafts.ts';
import type { Editor } from '../editor/section.ts';

export type TypedAnswers = Awaited<ReturnType<typeof typedAnswers>>;

export async function typedAnswers({ draftKey, signal, redraw }: Editor) {
  const keyPrefix = `${draftKey}_answers_`;
  const drafts = new Map<string, Draft<Answers>>();
  const opening = new Map<string, Promise<unknown>>();

  function open(sectionId: string): Promise<unknown> {
    const opened =
      opening.get(sectionId) ??
      draft<Answers>(keyPrefix + sectionId, {}, signal).then((typed) =>
        drafts.set(sectionId, typed),
      );
    opening.set(sectionId, opened);
    return opened;
  }

  async function storedDrafts(): Promise<readonly string[]> {
    const [keys = []] = await keysUnder([storeKeyOf(keyPrefix)]);
    return keys.map((key) => key.slice(storeKeyOf(keyPrefix).length));
  }

  // Drafts that another window has saved or discarded must not be saved from here, too, over newer answers.
  onChanged((keys, elsewhere) => {
    const theirs = [...drafts.values()].filter(({ storeKey }) => keys.includes(storeKey));
    if (!elsewhere || theirs.length === 0) return;
    void Promise.all(theirs.map((typed) => typed.renew())).then(redraw);
  }, signal);

  return {
    /** The sections with unsaved answers when the inspection was opened. */
    initialDrafts: await storedDrafts(),
    /** The draft of a section; undefined until it was read from the store. */
    in(sectionId: string): Draft<Answers> | undefined {
      if (!opening.has(sectionId)) void open(sectionId).then(redraw);
      return drafts.get(sectionId);
    },
    open,
    /**
     * Opens the drafts of all sections. Call it only when they are needed: a section may be open on a page of
     * its own.
     */
    async openAll(): Promise<void> {
      await Promise.all((await storedDrafts()).map(open));
    },
    /** The unsaved answers of a section. */
    of: (sectionId: string): Answers => drafts.get(sectionId)?.value ?? {},
    /** The sections with unsaved answers. */
    unsaved: (): readonly string[] =>
      [...drafts].flatMap(([sectionId, typed]) => (typed.isUnsaved ? sectionId : [])),
    /** Whether the inspection is also open on a page below, which keeps the unsaved answers of this section. */
    areKeptBelow: (sectionId: string) => drafts.get(sectionId)?.isOpenTwice ?? false,
    /** Discards what was typed to questions that have been answered in another way. */
    drop(sectionId: string, answers: Answers): void {
      const none = Object.keys(answers).map((id) => [id, undefined]);
      drafts.get(sectionId)?.change(Object.fromEntries(none) as Answers);
    },
    /** The keys of all open drafts. */
    keys: (): readonly string[] => [...drafts.keys()].map((sectionId) => keyPrefix + sectionId),
    /** Takes what is typed now, to remove it from the drafts when it is saved. */
    take(sectionIds: readonly string[] = [...drafts.keys()]) {
      const taken = sectionIds.flatMap((sectionId) => {
        const typed = drafts.get(sectionId);
        return typed ? { sectionId, typed, value: typed.value } : [];
      });
      return {
        /**
         * Saves with `work`, and removes the drafts in the same transaction. `changed` are the sections with
         * changed answers. False if another window has saved one of them, and the user doesn't want to save
         * it again.
         */
        save(changed: readonly string[], work: (removal: StoreOps) => Promise<unknown>) {
          const isChanged = ({ sectionId }: { readonly sectionId: string }) =>
            changed.includes(sectionId);
          const others = taken.filter((one) => !isChanged(one)).map(({ typed }) => typed.removal);
          return saveOnce(
            taken.filter(isChanged).map(({ typed }) => typed),
            (removal) => work([...others, ...removal]),
          );
        },
        discard: () => Promise.all(taken.map(({ typed, value }) => removeTaken(typed, value))),
      };
    },
  };
}

/**
 * Removes from the draft what was taken, but not what was typed since. An answer that stayed there would hide
 * those of colleagues.
 */
async function removeTaken(typed: Draft<Answers>, taken: Answers): Promise<void> {
  const same = Object.keys(taken).filter((id) => typed.value[id] === taken[id]);
  typed.change(Object.fromEntries(same.map((id) => [id, undefined])) as unknown as Answers);
  if (!typed.isUnsaved) await typed.discard();
}
