/** Photos and signatures: kept with their work order, and given back under an address of their own. */
import { ROOM_FOR_IDS } from '../data/buildings.ts';
import type { Data } from '../data/data.ts';
import type { Attachment, Party, WorkOrder } from '../data/records.ts';
import type { Asked } from './route.ts';

/** Adds the sent picture to the work order; an upload without one adds nothing. */
export function addDocument(order: WorkOrder, asked: Asked): Attachment | undefined {
  const { data, user, parameters, files, at } = asked;
  const isSignature = parameters.get('dfiletype') === 'b64';
  const photo = files.find(({ field }) => field === 'dfileupload');
  const bytes = isSignature
    ? new Uint8Array(Buffer.from(parameters.get('b64data') ?? '', 'base64'))
    : photo?.bytes;
  if (!bytes?.length) return undefined;
  const document: Attachment = {
    id: data.documents.length + 1,
    uniqueDocumentId: parameters.get('uniqueDocumentId') ?? '',
    filename: (isSignature ? parameters.get('b64name') : photo?.filename) ?? '',
    notes: parameters.get('usrcmt') ?? '',
    isSignature,
    type: isSignature ? 'image/png' : (photo?.type ?? ''),
    bytes,
    at,
    by: user.party.name,
  };
  data.documents.push(document);
  order.documents.push(document);
  return document;
}

export interface ServedFile {
  readonly type: string;
  readonly body: Uint8Array | string;
}

/** A kept document, or somebody's portrait; the address may carry a change code before its first dot. */
export function findFile(data: Data, path: string): ServedFile | undefined {
  const [, kind, id] = /\/(documents|portraits)\/(\d+)(?:-fcode\d+-)?\.\w+$/.exec(path) ?? [];
  if (kind === 'documents') {
    const document = data.documents.find((one) => one.id === Number(id));
    return document && { type: document.type, body: document.bytes };
  }
  const person = kind === 'portraits' && findPerson(data, Number(id));
  return person ? { type: 'image/svg+xml', body: portrait(person) } : undefined;
}

function findPerson(data: Data, id: number): Party | undefined {
  const building = data.buildings.get(Math.floor(id / ROOM_FOR_IDS));
  const contacts = building?.tenants.flatMap((tenant) => tenant.contacts) ?? [];
  return [...data.assignees, ...contacts].find((party) => party.id === id);
}

function portrait({ id, name }: Party): string {
  const initials = name.replace(/(\w)\S*\s*/g, '$1');
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 96 96">
  <rect width="96" height="96" fill="hsl(${(id * 47) % 360} 35% 45%)"/>
  <text x="48" y="61" font-family="sans-serif" font-size="36" fill="#fff" text-anchor="middle">${initials}</text>
</svg>`;
}
