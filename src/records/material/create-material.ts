/**
 * Creates a material in a building. The server does it at once or not at all; the device then offers
 * it until the building itself brings it along.
 */
import { material, type Material } from '../../buildings/building.ts';
import { keepMaterial } from '../../buildings/added-materials.ts';
import { CONST } from '../../core/constants.ts';
import { encode, getCallUrl } from '../../core/requests/builders.ts';
import { RequestFailure } from '../../core/requests/failure.ts';
import { parse } from '../../core/requests/json.ts';
import { messageOf } from '../../core/requests/reply.ts';
import { makeUpdateRequest } from '../../core/reads/reads.ts';
import { STRINGS } from '../../core/strings/strings.ts';
import { getPMO } from '../../core/session/session.ts';
import { Stored } from '../../core/store/stored.ts';
import { tryStore } from '../../core/store/try-store.ts';
import { firstFault, type Fault } from '../../kit/controls/fault.ts';
import { integer, record, text } from '../../core/text/decode.ts';

/** By whose records the server knows the call. */
export type CreatesMaterial = 'UpdateWO' | 'UpdateIns';

/** As typed. */
export interface NewMaterial {
  readonly category: string;
  readonly name: string;
  readonly cost: string;
  readonly markup: string;
  readonly isTaxable: boolean;
}

/** Why it can't be created like this. */
export function faultIn(
  ids: Readonly<Record<'category' | 'name' | 'cost', string>>,
  { category, name, cost }: NewMaterial,
): Fault | undefined {
  return firstFault([
    [!category || category === '0', STRINGS.MATERIAL_CATEGORY_REQUIRED, ids.category],
    [!name.trim(), STRINGS.MATERIAL_NAME_REQUIRED, ids.name],
    [!cost.trim(), STRINGS.MATERIAL_COST_REQUIRED, ids.cost],
    [!Number.isFinite(Number(cost)), STRINGS.MATERIAL_COST_INVALID, ids.cost],
  ]);
}

/** Above all numbers that the queue gives to its calls. */
const FIRST_NUMBER = 90_000_000;
const NUMBERS = 9_999_999;

/**
 * What was sent last, until its answer has come: where that is lost, also with the page that waited for it, it
 * goes out again under the same number and is created once.
 */
const last = new Stored<{ readonly data: string; readonly number: number } | undefined>(
  () => `newMaterialSent_${getPMO().id}`,
  (json) => ({ data: text(record(json)['data']), number: integer(record(json)['number']) }),
  undefined,
);

/** Answers the new material, or in words why there is none. */
export async function createMaterial(
  { category, name, cost, markup, isTaxable }: NewMaterial,
  { buildingId, createdBy }: { readonly buildingId: string; readonly createdBy: CreatesMaterial },
): Promise<Material | string> {
  const data = encode({
    qorBT: 'OB',
    json: 'T',
    subTT: createdBy,
    fsbmt: 'submitCreateMaterial',
    id_site: buildingId,
    categoryid: category,
    name: name.trim(),
    unitCost: Number(cost),
    qortrrate: isTaxable ? 1 : 0,
    qormrrate: markup,
  });
  const before = await last.read();
  const number =
    before?.data === data ? before.number : FIRST_NUMBER + Math.floor(Math.random() * NUMBERS);
  await tryStore(last.write({ data, number }));
  const reply = await send(`${data}&${encode({ tz: Date.now(), utoken: number })}`);
  if (reply === undefined) return STRINGS.MATERIAL_NO_CREATE;
  const { material: made } = record(parse(reply));
  if (!made) return messageOf(reply) || STRINGS.BAD_RESPONSE;
  if (!(await keepMaterial(buildingId, made))) return STRINGS.BUILDING_CACHE_CORRUPTED;
  await last.write(undefined);
  return material(made);
}

/** Undefined without a network. */
async function send(data: string): Promise<string | undefined> {
  const url = getCallUrl('OBMB');
  try {
    return await makeUpdateRequest({ method: 'POST', url, data, timeout: CONST.HALF_MINUTE });
  } catch (error) {
    const isAway = error instanceof RequestFailure && ['offline', 'timeout'].includes(error.reason);
    if (isAway) return undefined;
    throw error;
  }
}
