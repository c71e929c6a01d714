/**
 * The screen of one record, drawn into the elements of its host. It shows the stored record at once, and
 * again after every change. Each kind of record says which sections it has and what data they need. If one
 * section fails, the others are still shown.
 */
import { html, nothing, render } from 'lit-html';
import { setLastAccessedBuilding } from '../../buildings/last-building.ts';
import { loadMissingBuilding } from '../../buildings/missing.ts';
import { logError } from '../../core/errors.ts';
import { onQueue } from '../../core/queue/queue.ts';
import { onOnline } from '../../core/requests/online.ts';
import { getPMO } from '../../core/session/session.ts';
import type { Named } from '../../core/text/decode.ts';
import { onMinute } from '../../kit/minutes.ts';
import { painted } from '../../kit/painted.ts';
import { onTransition, type OpenPage } from '../../kit/pages.ts';
import { loading } from '../../kit/views/states.ts';
import { keysOf, lastingId } from '../reference.ts';
import { checkScreen } from '../screens.ts';
import { save, type Editable, type EditableKind } from '../save.ts';
import { Unsent } from '../unsent.ts';
import { follow, type Renewable } from './follow.ts';
import { missing, type Reload } from './missing.ts';
import { notice } from './notice.ts';
import { createSaveTyped } from './save-typed.ts';
import type { Editor, MakeSection, SectionParts } from './section.ts';
import './editor.css';

/** The elements in which a record is shown. */
export interface RecordHost {
  /** In the screen's header: says where the work is. */
  readonly title: HTMLElement;
  /** For the signs beside the title. */
  readonly signs: HTMLElement;
  /** For the sections, and nothing else. */
  readonly content: HTMLElement;
  /** For the next thing to do, within reach of the thumb. */
  readonly actions: HTMLElement;
  /** Leaves a record that is closed, so that Back doesn't lead to it again. */
  readonly leave: OpenPage['leave'];
}

export interface RecordScreen<T extends Editable, Known> {
  /** The first part of element ids and draft keys: `wo`. Has to be registered with `registerScreen`. */
  readonly name: string;
  /** As people call the record: "work order". */
  readonly noun: string;
  readonly kind: EditableKind<T> & Renewable<T>;
  /** Reads what the sections need besides the record. */
  readonly know: (record: T) => Promise<Known>;
  /** The store keys that `know` reads: when one of them changes, `know` is called again. */
  readonly knownFrom?: (record: T) => readonly string[];
  readonly title: (record: T) => unknown;
  /** For a kind of record that is assigned to people. */
  readonly assignee?: (record: T) => Named;
  /** Whether other screens preselect the building of a record that was opened. */
  readonly setsBuilding?: true;
  /** From top to bottom: the work. */
  readonly sections: readonly MakeSection<T, Known>[];
  /** Everything besides the work: below it, or beside it on a wide screen. */
  readonly sideSections: readonly MakeSection<T, Known>[];
  /** Reads all records of the kind again, for a user who opens one that the device doesn't have. */
  readonly reload: Reload;
}

/** Shows the record until the signal ends. Resolves once the server was asked for it. */
export async function editRecord<T extends Editable, Known>(
  screen: RecordScreen<T, Known>,
  host: RecordHost,
  id: string,
  signal: AbortSignal,
): Promise<void> {
  const { name, noun, kind, sideSections } = screen;
  checkScreen(name);
  let shown: { readonly record: T; readonly known: Known } | undefined;
  let latest: T | undefined;
  let creating: Promise<readonly SectionParts<T, Known>[]> | undefined;
  let sections: readonly SectionParts<T, Known>[] = [];
  const unsent = new Unsent();
  /** The server has no such record for this user. */
  let isGone = false;
  let wasMine = false;

  function handedTo(record: T): string | undefined {
    const { id: party, name: person } = screen.assignee?.(record) ?? {};
    const isMine = party === getPMO().lprty;
    wasMine ||= isMine;
    return wasMine && !isMine ? person : undefined;
  }

  function createSections(record: T): Promise<readonly SectionParts<T, Known>[]> {
    /**
     * The base of a change is the record as it was on screen at the tap. So the change doesn't overwrite what
     * colleagues have entered, should that arrive before it is saved.
     */
    function beginSaving(): Editor<T>['save'] {
      const { record: onScreen } = shown!;
      return async (writes, alongside) => {
        await save(kind, onScreen, writes, alongside);
        // Until then, a form without its draft would have the values from before, and another tap would save those.
        await followed.drawn().catch(logError);
      };
    }
    const editor: Editor<T> = {
      signal,
      draftKey: `${name}_${lastingId(record)}`,
      save: (writes, alongside) => beginSaving()(writes, alongside),
      saveTyped: (form, typed, toWrites, done) =>
        createSaveTyped(beginSaving(), redraw)(form, typed, toWrites, done),
      redraw,
      leave: host.leave,
    };
    return Promise.all(
      [...screen.sections, ...sideSections].map(async (section) => {
        try {
          const created = await section(editor);
          return typeof created === 'function' ? { content: created } : created;
        } catch (error) {
          logError(error);
          return {};
        }
      }),
    );
  }

  async function show(record: T | undefined): Promise<void> {
    if (!record) {
      render(html`<div id="${name}Loading">${loading(`Loading the ${noun}`)}</div>`, host.content);
      return;
    }
    const { buildingId } = record;
    if (buildingId !== latest?.buildingId) {
      // This write would hold up the reads that the screen waits for.
      if (screen.setsBuilding) void painted().then(() => setLastAccessedBuilding(buildingId));
      void loadMissingBuilding(buildingId, signal);
    }
    latest = record;
    creating ??= createSections(record);
    const [known, created] = await Promise.all([screen.know(record), creating]);
    if (record !== latest) return;
    shown = { record, known };
    sections = created;
    redraw();
  }

  function redraw(): void {
    if (!shown || signal.aborted) return;
    const { record, known } = shown;
    const keys = keysOf(kind.key, record);
    const props = {
      ...known,
      record,
      session: getPMO(),
      now: Date.now(),
      isUnsent: unsent.waiting.has(keys[0]!),
      handedTo: handedTo(record),
      refused: unsent.refusedOf(keys),
    };
    const draw = (part: keyof SectionParts<T, Known>) =>
      sections.map((section) => {
        try {
          return section[part]?.(props) ?? nothing;
        } catch (error) {
          logError(error);
          return nothing;
        }
      });
    const focused = document.activeElement;
    const section = focused?.closest('details')?.querySelector('summary');
    render(screen.title(record), host.title);
    render(isGone ? nothing : draw('sign'), host.signs);
    render(
      [
        notice(noun, { isGone, refused: props.refused, handedTo: props.handedTo }),
        draw(isGone ? 'gone' : 'next'),
      ],
      host.actions,
    );
    const contents = draw('content');
    const below = contents.splice(screen.sections.length);
    render(
      html`<fieldset
        id="${name}Accordian"
        class=${below.length > 0 ? 'columns' : ''}
        ?disabled=${isGone}
      >
        <div class="sections">${contents}</div>
        ${below.length > 0 ? html`<div class="sections">${below}</div>` : nothing}
      </fieldset>`,
      host.content,
    );
    // The focused element is gone: users of a keyboard or a screen reader continue at the next one.
    if (focused?.isConnected === false) {
      const step = host.actions.firstElementChild as HTMLElement | null;
      const next = section?.isConnected ? section : step;
      (next ?? host.title).focus({ preventScroll: true });
    }
  }

  // The same record may have been open above this page, and its drafts saved there.
  onTransition(() => host.content.isConnected && redraw(), signal);
  onMinute(redraw, signal);
  onOnline(redraw, signal);
  unsent.follow(redraw, signal);
  // If its author deletes a new record before it is sent, no server has to be asked for it.
  onQueue((event) => {
    const created = event.type === 'deleted' && event.creates;
    if (!created || event.recordKey !== kind.key(created) || latest?.serviceRequestId !== created)
      return;
    isGone = true;
    redraw();
  }, signal);

  async function renew(...asked: Parameters<typeof kind.renew>): Promise<T | undefined> {
    const found = await kind.renew(...asked);
    const wasGone = isGone;
    isGone = !found;
    if (isGone !== wasGone) redraw();
    return found;
  }
  function offerReload(): void {
    if (shown || signal.aborted) return;
    missing(screen, isGone, host.content, signal, async () => {
      // The record may be in none of the lists that were read.
      await show((await kind.read(id)) ?? (await renew(id, signal)));
      offerReload();
    });
  }
  const otherKeys = () => (latest && screen.knownFrom?.(latest)) ?? [];
  const followed = follow({ ...kind, renew, otherKeys }, id, show, signal);
  await followed.renewed;
  offerReload();
}
