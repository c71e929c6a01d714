/** The custom fields that an organization has defined for some categories of its equipment, in sections. */
import { getPMO } from '../../core/session/session.ts';
import { Stored } from '../../core/store/stored.ts';
import {
  flag,
  id,
  list,
  listOfTexts,
  named,
  overlay,
  record,
  text,
  texts,
} from '../../core/text/decode.ts';

export type Layout = ReturnType<typeof decodeLayout>;
export type Section = ReturnType<typeof decodeSection>;
export type Field = ReturnType<typeof decodeField>;

function decodeLayout(value: unknown) {
  const fields = record(value);
  return {
    id: id(fields['id']),
    /** The ids of the categories that have these fields. */
    categories: listOfTexts(fields['categories']),
    sections: list(fields['sections'], decodeSection),
  } as const;
}

export function decodeSection(value: unknown) {
  const fields = record(value);
  return overlay(fields, {
    id: id(fields['id']),
    name: text(fields['name']),
    udfs: list(fields['udfs'], decodeField),
  } as const);
}

function decodeField(value: unknown) {
  const fields = record(value);
  return overlay(fields, {
    id: id(fields['id']),
    ...texts(fields, 'label', 'widgetType'),
    required: flag(fields['required']),
    readOnly: flag(fields['readOnly']),
    /** Limits, '' for none. */
    ...texts(fields, 'maxCharacters', 'minNumeric', 'maxNumeric'),
    pairValues: list(fields['pairValues'], named),
    /** A text, the ids of the chosen options, separated by commas, or "true" for a ticked box. */
    value: typeof fields['value'] === 'boolean' ? String(fields['value']) : text(fields['value']),
  } as const);
}

export const layouts = new Stored<readonly Layout[]>(
  () => `UDFLayout${getPMO().id}`,
  (json) => list(record(json)['layoutData'], decodeLayout),
  [],
);

/** Undefined for a category with the usual fields. */
export function layoutFor(all: readonly Layout[], categoryId: string): Layout | undefined {
  return all.find(({ categories }) => categories.includes(categoryId));
}
