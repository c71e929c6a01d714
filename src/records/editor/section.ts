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

/** The record, what else its sections need to know, and the moment. */
export type SectionProps<T, Known> = Known & {
  readonly record: T;
  readonly session: Session;
  /** In milliseconds since 1970. */
  readonly now: number;
  /** Whether changes wait to be sent. */
  readonly isUnsent: boolean;
  /** Whose it is by now, where it was the user's while it was open here; '' for nobody. */
  readonly handedTo: string | undefined;
  /** The changes that the server has refused for good. */
  readonly refused: readonly RefusedChange[];
};

/** Answers what to show, or nothing. */
type Draw<T, Known> = (props: SectionProps<T, Known>) => unknown;

/** What a section shows, by where on the screen. */
export interface SectionParts<T, Known> {
  /** A sign in the screen's header. */
  readonly sign?: Draw<T, Known>;
  readonly content?: Draw<T, Known>;
  /** What is to be done next, within reach of the thumb. */
  readonly next?: Draw<T, Known>;
  /** The same once the record is no longer there, or no longer the user's. */
  readonly gone?: Draw<T, Known>;
}

/** Most have content alone. */
type Section<T, Known> = Draw<T, Known> | SectionParts<T, Known>;

export interface Editor<T extends Editable> {
  /** Ends when the record is closed, not yet when a page of its own covers it. */
  readonly signal: AbortSignal;
  /** Names what the user has typed for this record. */
  readonly draftKey: string;
  /** Saves a change of the record on screen; fails when the device can't keep it. */
  readonly save: (writes: Write<T> | readonly Write<T>[], alongside?: StoreOps) => Promise<void>;
  /** Saves what was typed: `saveTyped('liComment', typed, ({ text }) => addComment(text), 'Comment saved')`. */
  readonly saveTyped: SaveTyped<T>;
  /** For a section whose own state has changed. */
  readonly redraw: () => void;
  /** Goes back to where the record was opened from; who has gone elsewhere already stays there. */
  readonly leave: () => Promise<void>;
}

export type MakeSection<T extends Editable, Known> = (
  editor: Editor<T>,
) => Section<T, Known> | Promise<Section<T, Known>>;
