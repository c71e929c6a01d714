/**
 * The form for a person, an auto or an item of an incident. What is typed about one stays until it is
 * saved; a new one is given up by Back, once the user has agreed.
 */
import { render } from 'lit-html';
import { draftFields, takeAnswers } from '../../forms/answer-fields.ts';
import type { Answers } from '../../forms/question.ts';
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import { draft, type Draft } from '../../kit/drafts.ts';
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
import { draftOf, lastingId, unnumbered } from './lasting.ts';

interface Entering {
  readonly incident: Incident;
  /** Undefined for a new one. */
  readonly entry?: Entry;
  /** Begins the name of what is typed here. */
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

  /** One that has left the device stays as it was. */
  const latest = async () => (await incidents.read(incident.serviceRequestId)) ?? incident;
  const find = async (id: string) =>
    (await latest())[list]?.find((one) => lastingId(idName, one) === id);

  /** A new one has its placeholder from the first word on, so that two windows don't make two of it. */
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
      // The page is about to go: what is typed from now on would be lost.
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

  async function take(taken: Answers) {
    const now = (await find(id)) ?? unnumbered(idName, entry);
    if (known && !now) {
      return { text: `Somebody has deleted this ${name.toLowerCase()} meanwhile.` };
    }
    const answers = await takeAnswers(questionsFor(fields, now), taken);
    if (!answers) return undefined;
    return saveEntry(kind, { [idName]: id, ...now, ...valuesIn(fields, answers) }, !now);
  }

  async function saveIt(): Promise<boolean> {
    let isSaved = false;
    const saveNow = async () => {
      isSaved = await saveTyped(content.id, typed, take, `${name} saved`);
      return undefined;
    };
    await (added ? added.save(saveNow) : saveNow());
    return isSaved;
  }
  bindEvent(done, 'click', async () => {
    if (await saveIt()) await leave();
  });
  bindEvent(again, 'click', async () => {
    const next = [kind.page, { incident, draftKey }] as Stop;
    if (await saveIt()) await leave({ to: next });
  });
  bindEvent(cancel, 'click', async () => {
    await typed.discard();
    await leave();
  });
}
