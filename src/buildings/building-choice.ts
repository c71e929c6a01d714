/** The field for one of the user's buildings. It is labelled with the organization's word for them. */
import type { TemplateResult } from 'lit-html';
import { getPMO } from '../core/session/session.ts';
import { choice } from '../kit/controls/choice.ts';
import { blocker } from '../kit/views/missing-data.ts';

interface Named {
  readonly buildingId: string;
  readonly buildingName: string;
}

interface BuildingChoice {
  readonly id: string;
  readonly buildings: readonly Named[];
  /** The id of the chosen building; any other text for none. */
  readonly chosen: string | undefined;
  /** Called with '' for none. */
  readonly choose: (buildingId: string) => unknown;
  readonly isRequired?: boolean;
  /** The text of the first row, which stands for no choice. */
  readonly none?: string;
  /** Whether a building is always chosen: then there is no such row. */
  readonly isGiven?: boolean;
}

export function buildingChoice(field: BuildingChoice): TemplateResult {
  const { id, buildings, chosen, choose, isRequired, isGiven } = field;
  const { referToBuildingAs, referToBuildingAsPlural } = getPMO();
  if (isRequired && buildings.length === 0) {
    const them = referToBuildingAsPlural.toLowerCase();
    return blocker(
      `There are no ${them} to choose from. A refresh brings those that your office has given you.`,
    );
  }
  const { none = `-- Select ${referToBuildingAs} --` } = field;
  return choice<Named>({
    id,
    label: referToBuildingAs.toUpperCase(),
    isRequired,
    rows: isGiven ? buildings : [{ buildingId: '', buildingName: none }, ...buildings],
    chosen: buildings.find(({ buildingId }) => buildingId === chosen),
    textOf: ({ buildingName }) => buildingName,
    choose: ({ buildingId }) => choose(buildingId),
  });
}
