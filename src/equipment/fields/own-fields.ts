/** What a user enters in the fields that their organization has made up: drawn, checked and sent. */
import { html } from 'lit-html';
import { STRINGS } from '../../core/strings/strings.ts';
import { fact } from '../../kit/views/facts.ts';
import { KINDS } from './kinds.ts';
import type { Field, Section } from './layout.ts';

/** By the ids of the fields. */
export type Typed = Readonly<Record<string, string>>;

/** The sections with what was typed in the place of what they hold; all else stays as it came. */
export function filled(sections: readonly Section[], typed: Typed): readonly Section[] {
  return sections.map((section) => ({
    ...section,
    udfs: section.udfs.map((field) => ({ ...field, value: typed[field.id] ?? field.value })),
  }));
}

/** The user has something to quote to the support. */
const unexpected = ({ widgetType }: Field) => html`<p>Unexpected widget type: ${widgetType}</p>`;

export function shownSection({ id, name, udfs }: Section) {
  return html`<details id="li_${id}">
    <summary><h3>${name}</h3></summary>
    <div class="fields">
      <dl class="facts">
        ${udfs.map((field) => {
          const kind = KINDS.get(field.widgetType);
          return kind ? fact(field.label, kind.inWords(field) || '–') : unexpected(field);
        })}
      </dl>
    </div>
  </details>`;
}

export function filledSection(
  { id, name, udfs }: Section,
  change: (id: string, value: string) => void,
) {
  return html`<details id="li_${id}" open>
    <summary><h3>${name}</h3></summary>
    <div class="fields">
      ${udfs.map((field) => {
        const kind = KINDS.get(field.widgetType);
        if (!kind) return unexpected(field);
        if (!field.readOnly) return kind.control(field, (value) => change(field.id, value));
        return html`<dl class="facts">${fact(field.label, kind.inWords(field) || '–')}</dl>`;
      })}
    </div>
  </details>`;
}

/** What keeps the sections from being saved, in words; undefined for nothing. */
export function faultOf(sections: readonly Section[]): string | undefined {
  for (const { name, udfs } of sections) {
    for (const field of udfs) {
      const kind = field.readOnly ? undefined : KINDS.get(field.widgetType);
      const isMissing = field.required && kind?.isEmpty(field);
      const fault = isMissing ? STRINGS.IS_REQUIRED : kind?.fault?.(field);
      if (fault) {
        const { RESPONSE_FOR_QUESTION, IN, SECTION } = STRINGS;
        return `${RESPONSE_FOR_QUESTION}${field.label}${IN}${name}${SECTION}${fault}`;
      }
    }
  }
  return undefined;
}

/** What the server is told: each field under its id. */
export function parametersOf(sections: readonly Section[]): Typed {
  return Object.fromEntries(
    sections
      .flatMap(({ udfs }) => udfs)
      .flatMap((field) => {
        const kind = KINDS.get(field.widgetType);
        return kind ? [[field.id, kind.sent(field)]] : [];
      }),
  );
}
