/**
 * Creates a material in a building. It isn't queued: the server is asked at once. The device then adds the
 * material to the building's until the building's own data includes it.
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
import { inWords } from '../../kit/failures.ts';
import { integer, record, text } from '../../core/text/decode.ts';

/** The request's `subTT`, by the kind of record that the material is for. */
export type CreatesMaterial = 'UpdateWO' | 'UpdateIns';

/** As typed. */
export interface NewMaterial {
  readonly category: string;
  readonly name: string;
  readonly cost: string;
  readonly markup: string;
  readonly isTaxable: boolean;
}

/** What the user has to correct first. */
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
 * The last request, until its answer has arrived. If the answer is lost, or the page is reloaded meanwhile, a
 * retry has the same number, so that the server creates the material only once.
 */
const last = new Stored<{ readonly data: string; readonly number: number } | undefined>(
  () => `newMaterialSent_${getPMO().id}`,
  (json) => ({ data: text(record(json)['data']), number: integer(record(json)['number']) }),
  undefined,
);

/** The new material, or a text that says why there is none. */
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
  let reply: string;
  try {
    reply = await send(`${data}&${encode({ tz: Date.now(), utoken: number })}`);
  } catch (error) {
    const isAway = error instanceof RequestFailure && ['offline', 'timeout'].includes(error.reason);
    const words = isAway ? STRINGS.MATERIAL_NO_CREATE : inWords(error);
    if (!words) throw error;
    return words;
  }
  const { material: created } = record(parse(reply));
  if (!created) return messageOf(reply) || STRINGS.BAD_RESPONSE;
  if (!(await keepMaterial(buildingId, created))) return STRINGS.BUILDING_CACHE_CORRUPTED;
  await last.write(undefined);
  return material(created);
}

const send = (data: string) =>
  makeUpdateRequest({
    method: 'POST',
    url: getCallUrl('OBMB'),
    data,
    timeout: CONST.HALF_MINUTE,
  });
