/**
 * A section of a record's screen. It is created once, when the record opens, and keeps what the user has
 * chosen there. It draws from its props alone and knows no other section: when one changes the record, all
 * of them are drawn again with new props.
 */
import type { RefusedChange } from '../../core/queue/queue.ts';
import type { Session } from '../../core/session/session.ts';
import type { StoreOps } from '../../core/store/store.ts';
import type { Editable, Write } from '../save.ts';
import type { SaveTyped } from './save-typed.ts';

/** The record, what `know` of its screen has read, and the time. */
export type SectionProps<T, Known> = Known & {
  readonly record: T;
  readonly session: Session;
  /** In milliseconds since 1970. */
  readonly now: number;
  /** Whether changes of the record wait to be sent. */
  readonly isUnsent: boolean;
  /** The new assignee, '' for nobody; undefined unless the user lost the record while it was open. */
  readonly handedTo: string | undefined;
  /** The changes that the server has refused for good. */
  readonly refused: readonly RefusedChange[];
};

/** Returns what to show, or nothing. */
type Draw<T, Known> = (props: SectionProps<T, Known>) => unknown;

/** What a section shows, by where on the screen. */
export interface SectionParts<T, Known> {
  /** A sign in the screen's header. */
  readonly sign?: Draw<T, Known>;
  readonly content?: Draw<T, Known>;
  /** The next thing to do, within reach of the thumb. */
  readonly next?: Draw<T, Known>;
  /** Shown instead of `next` once the server no longer has the record for this user. */
  readonly gone?: Draw<T, Known>;
}

/** Most have content alone. */
type Section<T, Known> = Draw<T, Known> | SectionParts<T, Known>;

export interface Editor<T extends Editable> {
  /** Ends when the user leaves the record, not yet when another page covers it. */
  readonly signal: AbortSignal;
  /** The first part of the keys of this record's drafts. */
  readonly draftKey: string;
  /** Saves changes of the record on screen, and resolves once it shows them; throws if the device can't store them. */
  readonly save: (writes: Write<T> | readonly Write<T>[], alongside?: StoreOps) => Promise<void>;
  /** Saves a draft: `saveTyped('liComment', typed, ({ text }) => addComment(text), 'Comment saved')`. */
  readonly saveTyped: SaveTyped<T>;
  /** For a section whose own state has changed: draws the record again. */
  readonly redraw: () => void;
  /** Goes back to where the record was opened from, unless the user has left it already. */
  readonly leave: () => Promise<void>;
}

export type MakeSection<T extends Editable, Known> = (
  editor: Editor<T>,
) => Section<T, Known> | Promise<Section<T, Known>>;
