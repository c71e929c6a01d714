/** Shown in the form of a new record if the building has no types for it. */
import type { TemplateResult } from 'lit-html';
import { getPMO } from '../core/session/session.ts';
import { blocker, sayNone } from '../kit/views/missing-data.ts';

/** `things` are the records, as people call them: "incidents". */
export const sayNoTypes = (things: string): string =>
  sayNone(getPMO().referToBuildingAs, `types of ${things}`);

export const noTypes = (things: string): TemplateResult => blocker(sayNoTypes(things));
