/** Groups the sections of a dynamic inspection under their parents: suites under their floors. */
import type { Section } from '../../inspection.ts';

export interface Group {
  readonly id: string;
  readonly name: string;
  readonly sections: readonly Section[];
  /** How many of them are complete. */
  readonly complete: number;
}

export function groupsOf(sections: readonly Section[]): readonly Group[] {
  return [...Map.groupBy(sections, ({ parentSectionId }) => parentSectionId)].map(
    ([id, inside]) => ({
      id,
      name: inside[0]!.parentSection,
      sections: inside,
      complete: inside.filter(({ sectionComplete }) => sectionComplete).length,
    }),
  );
}
