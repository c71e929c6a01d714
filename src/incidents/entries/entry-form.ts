/** The form for a person, an auto or an item of an incident. What is typed stays there until it is saved. */
import { render } from 'lit-html';
import { answerFields, takeAnswers } from '../../forms/answer-fields.ts';
import type { Answers } from '../../forms/question.ts';
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import { draft } from '../../kit/drafts.ts';
import type { Place, Stop } from '../../kit/pages.ts';
import { savingTyped } from '../../records/editor/save-typed.ts';
import { isPlaceholder, newPlaceholder } from '../../records/reference.ts';
import { save } from '../../records/save.ts';
import { saveEntry } from '../editor/changes.ts';
import { questionsFor, valuesIn } from '../fields.ts';
import type { Entry, Incident } from '../incident.ts';
import { incidents } from '../repository.ts';
import type { EntryKind } from './kinds.ts';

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
  { args, signal, leave }: Pick<Place<'pagePersons'>, 'args' | 'signal' | 'leave'>,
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
  const typed = await draft<Answers>(`${draftKey}_${list}_${entry?.[idName] ?? ''}`, {}, signal);
  render(answerFields(questionsFor(fields, entry), typed), content);

  /** One that has left the device stays as it was. */
  const latest = async () => (await incidents.read(incident.serviceRequestId)) ?? incident;
  const saveTyped = savingTyped<Incident>(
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
    const now = entry
      ? entryNow(kind, (await latest())[list], entry)
      : { [idName]: newPlaceholder(kind.marker) };
    if (!now) return { text: `Somebody has deleted this ${name.toLowerCase()} meanwhile.` };
    const answers = await takeAnswers(questionsFor(fields, entry && now), taken);
    return answers && saveEntry(kind, { ...now, ...valuesIn(fields, answers) }, !entry);
  }

  const saveIt = () => saveTyped(typed, take, `${name} saved`);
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

/** One that was added here goes by another id as soon as the server has it; undefined for one that is gone. */
function entryNow(
  { idName, fields }: EntryKind,
  entries: readonly Entry[] = [],
  opened: Entry,
): Entry | undefined {
  const known = entries.find((one) => one[idName] === opened[idName]);
  if (known || !isPlaceholder(opened[idName] ?? '')) return known;
  const isSame = (one: Entry) =>
    fields().every(({ name }) => (one[name] ?? '') === (opened[name] ?? ''));
  return entries.find(isSame) ?? opened;
}
