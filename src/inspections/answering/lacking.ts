/** Finds what keeps an inspection from being completed: a wrong or a missing answer, in any section. */
import { STRINGS } from '../../core/strings/strings.ts';
import type { Answers } from '../../forms/question.ts';
import type { Fault } from '../../kit/controls/fault.ts';
import type { Inspection, Section } from '../inspection.ts';
import { missingAmong, wrongAmong } from './checks.ts';
import { nameOfSection, type allSections, type AskedSection } from './sections.ts';

interface Lacking extends Fault {
  readonly sectionId: string;
}

type All = Awaited<ReturnType<typeof allSections>>;

/** The unsaved answers, by section. */
interface Typed {
  readonly of: (sectionId: string) => Answers;
  readonly unsaved: () => readonly string[];
}

export const wrongIn = (sections: readonly AskedSection[], typed: Typed): Fault | undefined =>
  firstOf(sections, ({ id, asked }) => wrongAmong(asked, typed.of(id)));

/** The first fault in any section. */
export function lackingIn(
  inspection: Inspection,
  { sections, missing }: All,
  typed: Typed,
): Lacking | undefined {
  const lacking = firstOf(sections, (section): Lacking | undefined => {
    const fault = wrongIn([section], typed) ?? missingIn(inspection, section, typed);
    return fault && { ...fault, sectionId: section.id };
  });
  return lacking ?? faultOf(missing, typed.unsaved());
}

/** The names of the sections where something required is missing, in their order, without those on screen. */
export function incompleteBesides(
  shown: readonly string[],
  inspection: Inspection,
  { sections, missing }: All,
  typed: Typed,
): readonly string[] {
  const open = new Set([
    ...sections.filter((one) => missingIn(inspection, one, typed)).map(({ id }) => id),
    ...missing.filter((one) => !one.sectionComplete).map(({ sectionId }) => sectionId),
  ]);
  const names = inspection.sections
    .filter(({ sectionId }) => !shown.includes(sectionId) && open.has(sectionId))
    .map(({ section: name, parentSection: parentName }) =>
      nameOfSection({ name, parentName }, inspection),
    );
  return names.length > MOST_NAMES
    ? [...names.slice(0, MOST_NAMES - 1), `and ${names.length - MOST_NAMES + 1} more`]
    : names;
}

/** As many as fit on a small screen. */
const MOST_NAMES = 6;

/**
 * The record knows better whether a section is complete where colleagues' answers haven't been loaded yet,
 * unless the user has unsaved answers there.
 */
function missingIn(
  { sections }: Inspection,
  { id, asked, isBehind }: AskedSection,
  typed: Typed,
): Fault | undefined {
  const missing = missingAmong(asked, typed.of(id));
  if (!isBehind) return missing;
  if (sections.some((one) => one.sectionId === id && one.sectionComplete)) return undefined;
  const isAnswered = typed.unsaved().includes(id);
  return missing ?? (isAnswered ? undefined : { text: STRINGS.ANSWER_ALL_REQUIRED });
}

/**
 * The fault of sections whose questions are not on the device. The record says whether they are complete;
 * unsaved answers there can't be sent yet.
 */
function faultOf(sections: readonly Section[], typedIn: readonly string[]): Lacking | undefined {
  const open = sections.find((one) => !one.sectionComplete || typedIn.includes(one.sectionId));
  if (!open) return undefined;
  const { ANSWER_ALL_REQUIRED, SECTION_NOT_LOADED } = STRINGS;
  const text = open.sectionComplete ? SECTION_NOT_LOADED : ANSWER_ALL_REQUIRED;
  return { text, sectionId: open.sectionId };
}

function firstOf<T, R>(all: readonly T[], find: (one: T) => R | undefined): R | undefined {
  for (const one of all) {
    const found = find(one);
    if (found) return found;
  }
  return undefined;
}
