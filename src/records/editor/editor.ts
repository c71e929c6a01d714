/**
 * The screen of one record, inside whatever hosts it. It shows the record at once as the device has
 * it and again after every change, whoever made it. A kind of record says which sections it has and
 * what they need to know; one that fails leaves the others standing.
 */
import { html, nothing, render } from 'lit-html';
import { setLastAccessedBuilding } from '../../buildings/last-building.ts';
import { bringBuilding } from '../../buildings/missing.ts';
import { logError } from '../../core/errors.ts';
import { onOnline } from '../../core/requests/online.ts';
import { getPMO } from '../../core/session/session.ts';
import type { Named } from '../../core/text/decode.ts';
import { onMinute } from '../../kit/minutes.ts';
import { painted } from '../../kit/painted.ts';
import type { OpenPage } from '../../kit/pages.ts';
import { loading } from '../../kit/views/states.ts';
import { keysOf, lastingId } from '../reference.ts';
import { checkScreen } from '../screens.ts';
import { save, type Editable, type EditableKind } from '../save.ts';
import { Unsent } from '../unsent.ts';
import { follow, type Source } from './follow.ts';
import { missing, type Reload } from './missing.ts';
import { notice } from './notice.ts';
import { createSaveTyped } from './save-typed.ts';
import type { Editor, MakeSection, SectionParts } from './section.ts';
import './editor.css';

/** Where a record is shown. What is drawn there goes with the elements. */
export interface RecordHost {
  /** Says where the work is, in the screen's own header. */
  readonly title: HTMLElement;
  /** Takes the signs beside it. */
  readonly signs: HTMLElement;
  /** Takes the sections, and nothing else. */
  readonly content: HTMLElement;
  /** Takes what is to be done next, within reach of the thumb. */
  readonly actions: HTMLElement;
  /** For a record that is over: nobody comes upon it by going back. */
  readonly leave: OpenPage['leave'];
}

export interface RecordScreen<T extends Editable, Known> {
  /** Begins the ids of the frame and the names of drafts: `wo`. `registerScreen` makes it known. */
  readonly name: string;
  /** As people call the record: "work order". */
  readonly noun: string;
  readonly kind: EditableKind<T> & Source<T>;
  readonly know: (record: T) => Promise<Known>;
  /** Where `know` reads what may change while the record is open: it is asked again then. */
  readonly knownFrom?: (record: T) => readonly string[];
  readonly title: (record: T) => unknown;
  /** Whose work it is, for a kind that is given to people. */
  readonly assignee?: (record: T) => Named;
  /** Whether other screens begin with the building of the record that was opened last. */
  readonly setsBuilding?: true;
  /** From top to bottom: the work. */
  readonly sections: readonly MakeSection<T, Known>[];
  /** What else there is to know or to add: below the work, and beside it where there is room. */
  readonly sideSections: readonly MakeSection<T, Known>[];
  /** Reads the records of the kind anew when the device lacks one. */
  readonly reload: Reload;
}

/** Shows the record until the signal ends; done once the server was asked for it. */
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
  let making: Promise<readonly SectionParts<T, Known>[]> | undefined;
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

  function make(record: T): Promise<readonly SectionParts<T, Known>[]> {
    /** What is saved changes the record as it is on screen now: what colleagues enter until then stays theirs. */
    function beginSaving(): Editor<T>['save'] {
      const { record: onScreen } = shown!;
      return (writes, alongside) => save(kind, onScreen, writes, alongside);
    }
    const editor: Editor<T> = {
      signal,
      draftKey: `${name}_${lastingId(record)}`,
      save: (writes, alongside) => beginSaving()(writes, alongside),
      saveTyped: (form, typed, take, done) =>
        createSaveTyped(beginSaving(), redraw)(form, typed, take, done),
      redraw,
      leave: host.leave,
    };
    return Promise.all(
      [...screen.sections, ...sideSections].map(async (section) => {
        try {
          const made = await section(editor);
          return typeof made === 'function' ? { content: made } : made;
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
      // Nothing can be read while it is written.
      if (screen.setsBuilding) void painted().then(() => setLastAccessedBuilding(buildingId));
      void bringBuilding(buildingId, signal);
    }
    latest = record;
    making ??= make(record);
    const [known, made] = await Promise.all([screen.know(record), making]);
    if (record !== latest) return;
    shown = { record, known };
    sections = made;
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
    // The pressed button is gone: who uses the keyboard or listens goes on with what is there now.
    if (focused?.isConnected === false) {
      const step = host.actions.firstElementChild as HTMLElement | null;
      const next = section?.isConnected ? section : step;
      (next ?? host.title).focus({ preventScroll: true });
    }
  }

  onMinute(redraw, signal);
  onOnline(redraw, signal);
  unsent.follow(redraw, signal);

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
      // It may be in none of the lists that were read.
      await show((await kind.read(id)) ?? (await renew(id, signal)));
      offerReload();
    });
  }
  const also = () => (latest && screen.knownFrom?.(latest)) ?? [];
  await follow({ ...kind, renew, also }, id, show, signal);
  offerReload();
}
