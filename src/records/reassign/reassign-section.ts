/** The section that assigns a record to somebody of its building, with a comment for them. */
import { html, nothing } from 'lit-html';
import type { Assignee, Building } from '../../buildings/building.ts';
import { tap } from '../../kit/controls/binding.ts';
import { choice } from '../../kit/controls/choice.ts';
import { tick } from '../../kit/controls/fields.ts';
import { draft } from '../../kit/drafts.ts';
import { takeComment, textFields, type TextIds } from '../comments/comment-fields.ts';
import { keepInternalOf } from '../comments/comment-rules.ts';
import type { WritesWithOps } from '../editor/save-typed.ts';
import type { Editor, SectionProps } from '../editor/section.ts';
import { withNumber } from '../reference.ts';
import type { Editable } from '../save.ts';
import { confirmInputLoss, type GivenUp } from '../summary/unsaved-input.ts';
import { NOT_CHOSEN, SILENTLY, channelsTo, type Assignment, type Channels } from './assignment.ts';

interface Ids extends TextIds {
  readonly section: string;
  readonly assignee: string;
  readonly channels: Readonly<Record<keyof Channels, string>>;
  readonly assign: string;
}

interface Assignable extends Editable {
  /** By name; blank for nobody. */
  readonly assignedTo: string;
}

interface Known {
  /** Undefined if the device doesn't have it. */
  readonly building: Building | undefined;
}

interface Reassigning<T extends Editable, K> {
  /** Whether the section is shown, and whether it starts open. */
  readonly offer: (props: SectionProps<T, K>) => 'open' | 'closed' | undefined;
  /** What people call the record. */
  readonly nameOf: (record: T) => string;
  /** The writes that assign the record, and store operations of the same transaction. */
  readonly changes: (assignment: Assignment, props: SectionProps<T, K>) => WritesWithOps<T>;
}

const LABELS = { email: 'Email', text: 'Text', fax: 'Fax' } as const;
const CHANNELS = Object.keys(LABELS) as (keyof Channels)[];

const NOBODY = 'This building has nobody to choose from.';
const NOT_HERE = 'The people of this building are not on this device yet.';

export function reassignSection<T extends Assignable, K extends Known>(
  ids: Ids,
  { offer, nameOf, changes }: Reassigning<T, K>,
) {
  return async ({ draftKey, signal, saveTyped, redraw, leave }: Editor<T>) => {
    const assignmentKey = `${draftKey}_assignment`;
    const typed = await draft(assignmentKey, NOT_CHOSEN, signal);
    const startsOpen = typed.isUnsaved;

    function rulesOf(building: Building | undefined) {
      return { quickReplies: [], keepInternal: keepInternalOf(building), isRequired: false };
    }

    /** Proposes the user themselves. */
    function shown({ building, session }: SectionProps<T, K>) {
      const assignees = building?.assignees ?? [];
      const find = (id: string) => assignees.find((one) => one.id === id) ?? assignees[0];
      const assignee = find(typed.value.assignee ?? session.lprty);
      return {
        assignees,
        proposed: find(session.lprty),
        assignee,
        channels: typed.value.ways ?? (assignee && channelsTo(assignee)),
      };
    }

    async function assign(
      props: SectionProps<T, K>,
      assignee: Assignee,
      channels: Channels,
    ): Promise<void> {
      let givenUp: GivenUp | undefined;
      const toWrites = async (entered: typeof NOT_CHOSEN) => {
        const comment = await takeComment(ids, entered, rulesOf(props.building));
        if (!comment) return undefined;
        const { writes, alongside } = changes({ ...comment, assignee, channels }, props);
        if (assignee.id === props.session.lprty) return { writes, alongside };
        givenUp = await confirmInputLoss(draftKey, [assignmentKey]);
        return givenUp && { writes, alongside: [...alongside, ...givenUp.removal] };
      };
      const { record } = props;
      const done = `Assigned to ${assignee.name}: ${withNumber(nameOf(record), record)}`;
      if (!(await saveTyped(ids.section, typed, toWrites, done))) return;
      await givenUp?.discard();
      await leave();
    }

    function fields(props: SectionProps<T, K>, title: string) {
      const { assignees, proposed, assignee, channels = SILENTLY } = shown(props);
      if (!proposed || !assignee) return html`<p>${props.building ? NOBODY : NOT_HERE}</p>`;
      return html`${choice({
          id: ids.assignee,
          label: 'ASSIGN TO',
          rows: assignees,
          chosen: assignee,
          choose({ id }) {
            typed.change({ assignee: id, ways: null }, { assignee: proposed.id });
            redraw();
          },
        })}
        ${textFields(ids, typed, rulesOf(props.building))}
        <fieldset class="choices">
          <legend>NOTIFY BY</legend>
          ${CHANNELS.map((channel) =>
            tick({
              id: ids.channels[channel],
              label: LABELS[channel],
              isTicked: channels[channel],
              change(isChosen) {
                const ways = { ...channels, [channel]: isChosen };
                typed.change({ ways }, { ways: channelsTo(assignee) });
                redraw();
              },
            }),
          )}
        </fieldset>
        <button id=${ids.assign} @click=${tap(() => assign(props, assignee, channels))}>
          ${title}
        </button>`;
    }

    return (props: SectionProps<T, K>) => {
      const offered = offer(props);
      if (!offered) return nothing;
      const title = props.record.assignedTo.trim() ? 'Reassign Task' : 'Assign Task';
      return html`<details id=${ids.section} ?open=${startsOpen || offered === 'open'}>
        <summary><h2>${title}</h2></summary>
        <div class="fields">${fields(props, title)}</div>
      </details>`;
    };
  };
}
