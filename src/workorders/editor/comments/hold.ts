/** Hands a work order to the page where the user says why it is put on hold, or taken up again. */
import type { Editor, Scene } from '../section.ts';

export interface Hold {
  readonly mode: 'hold' | 'resolve';
  readonly scene: Scene;
  readonly editor: Editor;
  /** As the box stands, saved or not. */
  readonly isCritical: boolean;
}

let asked: Hold | undefined;

export function askToHold(hold: Hold): unknown {
  asked = hold;
  return hold.editor.host.show('pageAddCommentHold');
}

export function askedHold(): Hold {
  return asked!;
}
