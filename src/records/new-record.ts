/**
 * The form of a new record. The record's placeholder is part of the draft from the start, so that the record
 * is created only once, even from two windows or after a restart.
 *
 *     const incident = await newRecord(incidents, { draftKey: 'newInc', untouched: UNTOUCHED, … }, signal);
 *     incident.typed.change({ floor: '3' });
 *     await incident.create(() => fault ?? { record, writes: { parameters } }, 'Incident created');
 */
import { onChanged } from '../core/store/store.ts';
import { readFormValues } from '../kit/controls/form-values.ts';
import type { Fault } from '../kit/controls/fault.ts';
import { attempt } from '../kit/failures.ts';
import type { Begun, FormOptions } from '../kit/new-draft.ts';
import { say, sayNotDone } from '../kit/news.ts';
import type { WritesWithOps } from './editor/save-typed.ts';
import { newEntry, type Awaitable } from './new-entry.ts';
import { newPlaceholder } from './reference.ts';
import {
  create,
  save,
  type Alongside,
  type Editable,
  type EditableKind,
  type Write,
} from './save.ts';

interface Named {
  readonly placeholder: string;
}

interface Creating<T extends Editable, E extends object> extends FormOptions<E> {
  /** Tells the server which kind of record the placeholder stands for. */
  readonly marker: Parameters<typeof newPlaceholder>[0];
  /** As people call the record: "work order". */
  readonly noun: string;
  /**
   * Called once the record is created, to leave the form. If another window has created it, `more` is what
   * was entered in this one.
   */
  readonly created: (record: T, more?: E & Named & Begun) => unknown;
}

export interface New<T extends Editable> {
  /** With the placeholder for its id. */
  readonly record: T;
  /** The first one creates it. */
  readonly writes: Write<T> | readonly Write<T>[];
  readonly alongside?: Alongside<T>;
}

export async function newRecord<T extends Editable, E extends object>(
  kind: EditableKind<T> & { readonly read: (id: string) => Promise<T | undefined> },
  { marker, noun, created, untouched, fixed = [], ...entering }: Creating<T, E>,
  signal: AbortSignal,
) {
  const entry = await newEntry<E & Named>(
    {
      ...entering,
      untouched: { ...untouched, placeholder: newPlaceholder(marker) },
      fixed: ['placeholder', ...fixed],
      isObsolete: async ({ placeholder }) =>
        placeholder !== undefined && (await kind.read(placeholder)) !== undefined,
    },
    signal,
  );
  const { typed } = entry;
  const { placeholder } = typed.value;

  async function store({ record, writes, alongside }: New<T>, done: string): Promise<void> {
    const [creation, ...others] = [writes].flat() as readonly Write<T>[];
    const formValues = readFormValues(entering.content);
    let stored: T;
    try {
      stored = await create(
        kind,
        record,
        [{ formValues, ...creation! }, ...others],
        async (one, at) => [typed.removal, ...((await alongside?.(one, at)) ?? [])],
      );
    } catch (error) {
      if (await leaveCreated()) return;
      throw error;
    }
    await typed.discard();
    say(done);
    await created(stored);
  }

  /** Leaves the form if another window has created the record; false if none has. */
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

  /**
   * For what was entered on a page above the form: if another window has created the record meanwhile, adds
   * it there. False if none has.
   */
  async function addToCreated(add: (stored: T) => Promise<WritesWithOps<T>>): Promise<boolean> {
    const stored = await kind.read(placeholder);
    if (!stored) return false;
    const { writes, alongside } = await add(stored);
    await save(kind, stored, writes, alongside);
    return true;
  }

  return {
    ...entry,
    addToCreated,
    /** `make` returns the record, a fault to show, or undefined if the user was told already. */
    create: (make: () => Awaitable<New<T> | Fault | undefined>, done: string) =>
      entry.save(async () => {
        const result = await make();
        if (result && 'record' in result) return () => store(result, done);
        if (!result || entering.content.isConnected) return result;
        // Who has gone on to another page finds what they have entered in the form.
        sayNotDone(`The ${noun} was not created`);
        return undefined;
      }),
  };
}
