/** What stands in a form for something new, where the building has no types of it. */
import type { TemplateResult } from 'lit-html';
import { getPMO } from '../core/session/session.ts';
import { blocker, sayNone } from '../kit/views/blocker.ts';

/** `things` as people call them: "incidents". */
export const sayNoTypes = (things: string): string =>
  sayNone(getPMO().referToBuildingAs, `types of ${things}`);

export const noTypes = (things: string): TemplateResult => blocker(sayNoTypes(things));
