/** Photos and signatures: kept with what they belong to, and given back under an address of their own. */
import { ROOM_FOR_IDS } from '../data/buildings.ts';
import type { Data } from '../data/data.ts';
import type { Attachment, Party, Task } from '../data/records.ts';
import { mappingsIn, type Asked } from './route.ts';
import { sentFlag, sentTime } from './wire.ts';

/** Adds the sent picture to its owner, such as a work order or an answer. Without a picture it adds nothing. */
export function addDocument(owner: Pick<Task, 'documents'>, asked: Asked): Attachment | undefined {
  const { data, user, parameters, files, at } = asked;
  // A signature comes as base64 text in a parameter, a photo as an uploaded file. This one
  // parameter decides where the bytes, the name and the type are taken from.
  const isSignature = parameters.get('dfiletype') === 'b64';
  const photo = files.find(({ field }) => field === 'dfileupload');
  const bytes = isSignature
    ? new Uint8Array(Buffer.from(parameters.get('b64data') ?? '', 'base64'))
    : photo?.bytes;
  // Catches a missing file, an empty file and a signature without data, which decodes to zero
  // bytes. It returns before anything is stored, so no id is used up, and callers can tell from
  // undefined that nothing was added.
  if (!bytes?.length) return undefined;
  // The id is the place in data.documents plus one: with three stored, the new one gets 4, and
  // findFile reads it back at index 3. Entries must therefore never be removed from that list or
  // reordered.
  const document: Attachment = {
    id: data.documents.length + 1,
    uniqueDocumentId: uniqueIdIn(parameters),
    filename: (isSignature ? parameters.get('b64name') : photo?.filename) ?? '',
    notes: parameters.get('usrcmt') ?? '',
    kind: isSignature ? 'signature' : 'photo',
    type: isSignature ? 'image/png' : (photo?.type ?? ''),
    bytes,
    at,
    by: user.party.name,
  };
  // The same object goes into both lists: the common one serves it by id, the owner's puts it into
  // the owner's record.
  data.documents.push(document);
  owner.documents.push(document);
  return document;
}

/** A phone may make the document's id from a placeholder, and then sends it among the mappings. */
function uniqueIdIn(parameters: URLSearchParams): string {
  const mapped = mappingsIn(parameters).find(({ name }) => name === 'uniqueDocumentId');
  return mapped?.externalMapping ?? parameters.get('uniqueDocumentId') ?? '';
}

const FILES = '/zadader/servlet/documents';

export function documentRecord(document: Attachment): object {
  const { id, kind, uniqueDocumentId, filename, notes, at, by } = document;
  const known = { uniqueDocumentId, filename, notes, dateAdded: sentTime(at), createdBy: by };
  const isPhoto = sentFlag(id, kind === 'photo');
  // Photos and files are sent as links to be fetched later. A signature has an empty link and
  // carries its whole picture in the record as base64.
  switch (kind) {
    case 'photo':
      return {
        ...known,
        isPhoto,
        isSignature: false,
        link: `${FILES}/${id}.jpg`,
        smallPhoto: `${FILES}/${id}-small.jpg`,
        thumbPhoto: `${FILES}/${id}-thumb.jpg`,
      };
    case 'signature': {
      const picture = Buffer.from(document.bytes).toString('base64');
      const datapair = ['image/png;base64', picture];
      return { ...known, isPhoto, isSignature: true, link: '', datapair };
    }
    case 'file':
      return { ...known, isPhoto, link: `${FILES}/${id}.pdf`, photoUrlFcode: id };
  }
}

interface ServedFile {
  readonly type: string;
  readonly body: Uint8Array | string;
}

/**
 * "/documents/12-small.jpg" gives documents, 12 and small. The size must stand before the change
 * code, and the extension is matched but not used.
 */
const FILE = /\/(documents|portraits)\/(\d+)(?:-(small|thumb))?(?:-fcode\d+-)?\.\w+$/;

/** Finds a stored document or a portrait. The address may have a change code before its first dot. */
export function findFile(data: Data, path: string): ServedFile | undefined {
  // A path that doesn't match leaves all three names undefined, so both searches are passed over
  // and the result is undefined.
  const [, folder, id, size] = FILE.exec(path) ?? [];
  if (folder === 'documents') {
    const document = data.documents[Number(id) - 1];
    // A size that was not asked for or is not stored falls back to the full picture.
    const body = document?.[size as 'small' | 'thumb'] ?? document?.bytes;
    return document && body && { type: document.type, body };
  }
  const person = folder === 'portraits' && findPerson(data, Number(id));
  return person ? { type: 'image/svg+xml', body: portrait(person) } : undefined;
}

function findPerson(data: Data, id: number): Party | undefined {
  // A contact's id holds its building: divided by the room for ids and rounded down, it gives the
  // building's id. That saves a search through the tenants of all buildings.
  const building = data.buildings.get(Math.floor(id / ROOM_FOR_IDS));
  const contacts = building?.tenants.flatMap((tenant) => tenant.contacts) ?? [];
  return [...data.assignees, ...contacts].find((party) => party.id === id);
}

function portrait({ id, name }: Party): string {
  // Keeps the first letter of each word, so "Marcus Hale" becomes "MH".
  const initials = name.replace(/(\w)\S*\s*/g, '$1');
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 96 96">
  <rect width="96" height="96" fill="hsl(${(id * 47) % 360} 35% 45%)"/>
  <text x="48" y="61" font-family="sans-serif" font-size="36" fill="#fff" text-anchor="middle">${initials}</text>
</svg>`;
}
