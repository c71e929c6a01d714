/**
 * A record that the user is about to create. What they enter stays on the device until it is created or
 * given up; it has its placeholder from the first word on, so that two windows don't make two of it.
 *
 *     const incident = await newRecord(incidents, { draftKey: 'newInc', untouched: UNTOUCHED, … }, signal);
 *     incident.typed.change({ floor: '3' });
 *     await incident.create(() => ({ record, writes: { parameters } }), 'Incident created');
 */
import { getKV, onChanged, type Steps } from '../core/store/store.ts';
import { decodeJSON } from '../core/store/stored.ts';
import { confirm, nalert } from '../core/strings/alerts.ts';
import { STRINGS } from '../core/strings/strings.ts';
import { record, text } from '../core/text/decode.ts';
import { discardDraft, draft, storeKeyOf } from '../kit/drafts.ts';
import { attempt } from '../kit/failures.ts';
import { holdBack } from '../kit/leaving.ts';
import { say } from '../kit/news.ts';
import { newPlaceholder } from './reference.ts';
import { create, type Editable, type EditableKind, type Write } from './save.ts';

interface Named {
  readonly placeholder: string;
}

interface Entering<T extends Editable, E extends object> {
  /** Names what is entered: `newInc`, and for whom where others ask for such a record. */
  readonly draftKey: string;
  /** Says to the server what the placeholder stands for. */
  readonly marker: Parameters<typeof newPlaceholder>[0];
  /** As people call the record: "work order". */
  readonly noun: string;
  readonly untouched: E;
  /** What of it stays as it was at the first word: when that was, or for whom. */
  readonly begun?: readonly (keyof E)[];
  /** Holds the fields. */
  readonly content: HTMLElement;
  /**
   * Leads on from the form, once the record is there. When another window has created it, `more` is what
   * stands in this one.
   */
  readonly created: (record: T, more?: E & Named) => unknown;
}

export interface New<T extends Editable> {
  /** With the placeholder for its id. */
  readonly record: T;
  /** The first one creates it. */
  readonly writes: Write<T> | readonly Write<T>[];
  readonly alongside?: (created: T) => Steps | Promise<Steps>;
}

/** What the user has to mend first. */
export interface Fault {
  readonly text: string;
  /** The id of the field where it can be mended. */
  readonly field?: string;
}

type GivenUp<E> = (entered: E) => Promise<unknown>;

export type NewRecord<T extends Editable, E extends object> = Awaited<
  ReturnType<typeof newRecord<T, E>>
>;

type Made<T extends Editable> = New<T> | Fault | undefined;

const YES = 2;

export async function newRecord<T extends Editable, E extends object>(
  kind: EditableKind<T> & { readonly read: (id: string) => Promise<T | undefined> },
  { draftKey, marker, noun, untouched, begun = [], content, created }: Entering<T, E>,
  signal: AbortSignal,
) {
  const { placeholder: left } = record(decodeJSON(await getKV(storeKeyOf(draftKey))));
  // The client may have ended while it was being created.
  if (left && (await kind.read(text(left)))) await discardDraft(draftKey);
  const typed = await draft(
    draftKey,
    { ...untouched, placeholder: newPlaceholder(marker) },
    signal,
    ['placeholder', ...begun],
  );
  const { placeholder } = typed.value;
  const givenUp: GivenUp<E>[] = [];
  let isCreating = false;

  /** Creates what `make` answers. With a fault the user is told, with undefined they have been. */
  async function createOnce(make: () => Made<T> | Promise<Made<T>>, done: string): Promise<void> {
    isCreating = true;
    try {
      const made = await make();
      if (!made) return;
      if ('text' in made) return await tell(made);
      const stored = await store(made);
      if (!stored) return;
      await typed.discard();
      say(done);
      await created(stored);
    } finally {
      isCreating = false;
    }
  }

  async function store({ record, writes, alongside }: New<T>): Promise<T | undefined> {
    // What is typed from now on would be lost.
    content.inert = true;
    try {
      return await create(kind, record, writes, async (stored) => [
        typed.removal,
        ...((await alongside?.(stored)) ?? []),
      ]);
    } catch (error) {
      if (await leaveCreated()) return undefined;
      throw error;
    } finally {
      content.inert = false;
    }
  }

  /** Leads on from a record that was created in another window; false when there is none. */
  async function leaveCreated(): Promise<boolean> {
    const stored = await kind.read(placeholder);
    if (!stored) return false;
    say(`This ${noun} has been created in another window.`);
    await created(stored, typed.value);
    return true;
  }
  onChanged((keys, elsewhere) => {
    if (elsewhere && keys.includes(kind.key(placeholder))) void attempt(leaveCreated);
  }, signal);

  /** Asks first when something was entered; false when the user stays. */
  async function giveUp(): Promise<boolean> {
    // What is being created can't be given up.
    if (isCreating) return false;
    if (!typed.isUnsaved) return true;
    if ((await confirm(STRINGS.PREV_DATA_LOST, STRINGS.CANCEL_YES_BUTTONS)) !== YES) return false;
    const entered = typed.value;
    await typed.discard();
    for (const letGo of givenUp) await letGo(entered);
    return true;
  }
  // Pages that lie above this one, such as the camera's, go back by themselves.
  holdBack(() => !content.isConnected || giveUp(), signal);

  return {
    draftKey,
    typed,
    create: createOnce,
    /** For what is kept beside the draft, such as its photos. */
    onGivenUp: (letGo: GivenUp<E>) => void givenUp.push(letGo),
  };
}

async function tell({ text, field }: Fault): Promise<void> {
  await nalert(text);
  if (field) document.getElementById(field)?.focus();
}
