/**
 * The form for a person, an auto or an item of an incident. Changes of an existing one are a draft until they
 * are saved. A new one is discarded by Back, once the user has agreed.
 */
import { render } from 'lit-html';
import { onChanged } from '../../core/store/store.ts';
import { draftFields, takeAnswers } from '../../forms/answer-fields.ts';
import { answersTo, type Answers } from '../../forms/question.ts';
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import { draft, type Draft } from '../../kit/drafts.ts';
import { attempt } from '../../kit/failures.ts';
import { say } from '../../kit/news.ts';
import type { OpenPage, Stop } from '../../kit/pages.ts';
import { createSaveTyped } from '../../records/editor/save-typed.ts';
import { newEntry } from '../../records/new-entry.ts';
import { newPlaceholder } from '../../records/reference.ts';
import { save } from '../../records/save.ts';
import { saveEntry } from '../editor/changes.ts';
import { questionsFor, valuesIn } from '../fields.ts';
import type { Entry, Incident } from '../incident.ts';
import { incidents } from '../repository.ts';
import type { EntryKind } from './kinds.ts';
import { draftOf, lastingId, ifPending } from './placeholders.ts';

interface Entering {
  readonly incident: Incident;
  /** Undefined for a new entry. */
  readonly entry?: Entry;
  /** The first part of the draft's key. */
  readonly draftKey: string;
}

declare module '../../kit/pages.ts' {
  interface Pages {
    pagePersons: Entering;
    pageAutos: Entering;
    pageItems: Entering;
  }
}

export async function entryForm(
  kind: EntryKind,
  { args, signal, leave }: Pick<OpenPage<'pagePersons'>, 'args' | 'signal' | 'leave'>,
): Promise<void> {
  const { incident, entry, draftKey } = args;
  const { list, name, idName } = kind;
  const [content, cancel, again, done] = [
    getDOM(`inc${name}Fields`),
    getDOM(`btnCancel${name}Inc`),
    getDOM(`btnAddAnother${name}Inc`),
    getDOM(`btnSave${name}Inc`),
  ];
  const fields = kind.fields();
  const known = entry && lastingId(idName, entry);

  /** The stored incident; the one that was opened if it was removed from the device. */
  const latest = async () => (await incidents.read(incident.serviceRequestId)) ?? incident;
  const find = async (id: string) =>
    (await latest())[list]?.find((one) => lastingId(idName, one) === id);

  /** A new entry gets its placeholder at once, so that two windows with the form don't create two entries. */
  const add = () =>
    newEntry<Answers>(
      {
        draftKey: draftOf(kind, draftKey),
        untouched: { placeholder: [newPlaceholder(kind.marker)] },
        fixed: ['placeholder'],
        isObsolete: async ({ placeholder: [id = ''] = [] }) => (await find(id)) !== undefined,
        content,
      },
      signal,
    );
  const added = known === undefined ? await add() : undefined;
  const typed: Draft<Answers> =
    added?.typed ?? (await draft<Answers>(draftOf(kind, draftKey, known), {}, signal));
  const id = known ?? typed.value['placeholder']![0]!;
  render(draftFields(questionsFor(fields, entry), typed), content);

  const saveTyped = createSaveTyped<Incident>(
    async (writes, alongside) => {
      // The page is about to close: anything typed during the save would be lost.
      content.inert = true;
      try {
        await save(incidents, await latest(), writes, alongside);
      } catch (error) {
        content.inert = false;
        throw error;
      }
    },
    () => {},
  );

  /**
   * If another window has just added what is entered here, the form is left: the next entry would be typed over
   * it, and take its place.
   */
  async function leaveAdded(): Promise<void> {
    const present = await find(id);
    const entered = valuesIn(fields, answersTo(questionsFor(fields), typed.value));
    const isSame = fields.every(({ name: field }) => entered[field] === (present?.[field] ?? ''));
    if (!present || !isSame) return;
    await typed.discard();
    say(`This ${name.toLowerCase()} has been added in another window.`);
    await leave();
  }
  onChanged((keys, elsewhere) => {
    const isOfIncident = keys.some((key) => key.startsWith(incidents.key('')));
    if (added && elsewhere && isOfIncident) void attempt(leaveAdded);
  }, signal);

  async function toWrite(entered: Answers) {
    const present = (await find(id)) ?? ifPending(idName, entry);
    if (known && !present) {
      return { text: `Somebody has deleted this ${name.toLowerCase()} meanwhile.` };
    }
    const answers = await takeAnswers(questionsFor(fields, present), entered);
    if (!answers) return undefined;
    return saveEntry(kind, { [idName]: id, ...present, ...valuesIn(fields, answers) }, !present);
  }

  async function saveEntered(): Promise<boolean> {
    let isSaved = false;
    const saveNow = async () => {
      isSaved = await saveTyped(content.id, typed, toWrite, `${name} saved`);
      return undefined;
    };
    await (added ? added.save(saveNow) : saveNow());
    return isSaved;
  }
  bindEvent(done, 'click', async () => {
    if (await saveEntered()) await leave();
  });
  bindEvent(again, 'click', async () => {
    const next = [kind.page, { incident, draftKey }] as Stop;
    if (await saveEntered()) await leave({ to: next });
  });
  bindEvent(cancel, 'click', async () => {
    await typed.discard();
    await leave();
  });
}
