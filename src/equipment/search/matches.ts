/** Filters the rows of a building's equipment. */
import type { EquipmentRow } from '../equipment.ts';

export interface Criteria {
  /** '0' for any; so is the status. */
  readonly categoryId: string;
  readonly status: string;
  /** The beginning of a name, make or model; '' for any. */
  readonly text: string;
  readonly assetTag: string;
  readonly isCritical: boolean;
}

export function findMatches(
  rows: readonly EquipmentRow[],
  { categoryId, status, text, assetTag, isCritical }: Criteria,
): readonly EquipmentRow[] {
  const begins = (value: string, typed: string) => value.toLowerCase().startsWith(typed);
  const [typed, tag] = [text.trim().toLowerCase(), assetTag.trim().toLowerCase()];
  return rows.filter(
    (row) =>
      ['0', row.categoryId].includes(categoryId) &&
      ['0', row.status].includes(status) &&
      (!isCritical || row.critical) &&
      begins(row.assetTag, tag) &&
      [row.name, row.make, row.model].some((value) => begins(value, typed)),
  );
}
