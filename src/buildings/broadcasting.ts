/** What buildings have for messages to their tenants. */
import { getKVs } from '../core/store/store.ts';
import { decodeJSON } from '../core/store/stored.ts';
import { canBeChosen, flag, list, named, record, text, type Named } from '../core/text/decode.ts';
import { getBuildingTag } from './buildings.ts';

/** A message that is written already. */
export interface Template {
  readonly name: string;
  readonly subject: string;
  readonly message: string;
  /** What people can answer. */
  readonly prompts: readonly string[];
}

interface Broadcasting {
  readonly groups: readonly Named[];
  readonly templates: readonly Template[];
  /** Whether tenants can be called, and asked for an answer. */
  readonly hasTelephone: boolean;
}

/** At a time: hundreds would keep the page from answering. */
const PART = 5;

/** In parts, in the order of the ids; undefined for a building that the device lacks. */
export async function* readBroadcasting(
  buildingIds: readonly string[],
): AsyncGenerator<readonly [id: string, Broadcasting | undefined]> {
  for (let from = 0; from < buildingIds.length; from += PART) {
    const part = buildingIds.slice(from, from + PART);
    const records = await getKVs(part.map((id) => getBuildingTag(id)));
    for (const [index, id] of part.entries()) {
      yield [id, list(record(decodeJSON(records[index]))['data'], decodeBroadcasting)[0]];
    }
  }
}

function decodeBroadcasting(building: unknown): Broadcasting {
  const { broadcastMessaging, hasSendWordNow } = record(building);
  const { groups, templates } = record(broadcastMessaging);
  return {
    groups: list(groups, named).filter(canBeChosen),
    templates: list(templates, decodeTemplate).filter(({ name }) => name !== ''),
    hasTelephone: flag(hasSendWordNow),
  };
}

function decodeTemplate(value: unknown): Template {
  const { name, subject, message, requestResponseDefaults } = record(value);
  return {
    name: text(name),
    subject: text(subject),
    message: text(message),
    prompts: list(requestResponseDefaults, (prompt) => text(prompt)),
  };
}
