/** What a building offers for messages to its tenants: groups of tenants, templates, and telephone calls. */
import { getKVs } from '../core/store/store.ts';
import { decodeJSON } from '../core/store/stored.ts';
import {
  canBeChosen,
  flag,
  list,
  listOfTexts,
  named,
  record,
  text,
  type Named,
} from '../core/text/decode.ts';
import { getBuildingTag } from './buildings.ts';

/** A prepared message. */
export interface Template {
  readonly name: string;
  readonly subject: string;
  readonly message: string;
  /** The answers that people can choose from. */
  readonly prompts: readonly string[];
}

interface Broadcasting {
  readonly groups: readonly Named[];
  readonly templates: readonly Template[];
  /** Whether messages can be read out by telephone, and ask for an answer. */
  readonly hasTelephone: boolean;
}

/** The buildings that are decoded at a time: with hundreds, the page would freeze. */
const BATCH = 5;

/** Reads them in batches, in the order of the ids; undefined for a building that is not on the device. */
export async function* readBroadcasting(
  buildingIds: readonly string[],
): AsyncGenerator<readonly [id: string, Broadcasting | undefined]> {
  for (let from = 0; from < buildingIds.length; from += BATCH) {
    const batch = buildingIds.slice(from, from + BATCH);
    const records = await getKVs(batch.map((id) => getBuildingTag(id)));
    for (const [index, id] of batch.entries()) {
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
    prompts: listOfTexts(requestResponseDefaults),
  };
}
