/** What people attach to a request: a photo of the trouble, a report, the tenant's signature. */
import { readFileSync } from 'node:fs';
import type { Attachment, Party, Task, Tenant, WorkOrder } from './records.ts';

const PHOTOS = {
  ceiling: 'Stain on the ceiling',
  light: 'One tube is dead',
  pipe: 'Dripping since this morning',
  thermostat: 'What the thermostat says',
} as const;
type Photo = keyof typeof PHOTOS;

const SHOWN_BY: Readonly<Record<string, Photo>> = {
  Leak: 'pipe',
  'No Hot Water': 'pipe',
  'Lights Out': 'light',
  'Exit Sign or Extinguisher': 'light',
  'Too Hot': 'thermostat',
  'Too Cold': 'thermostat',
  'Ceiling, Wall or Floor': 'ceiling',
};

/** As an upload or a sample brings it. */
type NewAttachment = Omit<Attachment, 'id' | 'at' | 'by' | 'uniqueDocumentId'>;

const read = (name: string) =>
  new Uint8Array(readFileSync(new URL(`pictures/${name}`, import.meta.url)));

const photos = Object.fromEntries(
  Object.entries(PHOTOS).map(([name, notes]): [string, NewAttachment] => [
    name,
    {
      kind: 'photo',
      filename: `${name}.jpg`,
      notes,
      type: 'image/jpeg',
      bytes: read(`${name}-large.jpg`),
      small: read(`${name}-small.jpg`),
      thumb: read(`${name}-thumb.jpg`),
    },
  ]),
) as Record<Photo, NewAttachment>;

const signature: NewAttachment = {
  kind: 'signature',
  filename: 'signature.png',
  notes: 'Signature of the tenant',
  type: 'image/png',
  bytes: read('signature.png'),
};

const report: NewAttachment = {
  kind: 'file',
  filename: 'Service Report.pdf',
  notes: '',
  type: 'application/pdf',
  bytes: pdf('Service Report', 'Last visit: all parts in working order.'),
};

const lease: NewAttachment = {
  kind: 'file',
  filename: 'Lease Agreement.pdf',
  notes: '',
  type: 'application/pdf',
  bytes: pdf('Lease Agreement', 'Signed by the landlord and the tenant.'),
};

/** A photo of every trouble that can be seen, one with each visit's report and one with a signature. */
export function documentsOf({ issueType, status }: WorkOrder): NewAttachment[] {
  const photo = SHOWN_BY[issueType.name];
  return [
    ...(photo ? [photos[photo]] : []),
    ...(issueType.category === 'HVAC' || issueType.category === 'Elevators' ? [report] : []),
    ...(status === 'Open/On-Hold' ? [signature] : []),
  ];
}

/** Every tenant has signed a lease; of some there is a photo, too. */
export function documentsOfTenant({ id }: Tenant): NewAttachment[] {
  return [lease, ...(id % 30 === 0 ? [photos.ceiling] : [])];
}

export function manyPhotos(count: number): NewAttachment[] {
  const all = Object.values(photos);
  return Array.from({ length: count }, (_, index) => all[index % all.length]!);
}

/** Adds them to the work order or the tenant, each under an address of its own. */
export function attach(
  all: Attachment[],
  to: Pick<Task, 'documents'>,
  added: readonly NewAttachment[],
  by: Party,
  at: number,
): void {
  for (const document of added) {
    const id = all.length + 1;
    const attached = { ...document, id, uniqueDocumentId: `office-${id}`, at, by: by.name };
    all.push(attached);
    to.documents.push(attached);
  }
}

/** One page with a few lines. */
function pdf(...lines: string[]): Uint8Array<ArrayBuffer> {
  const text = lines.map((line) => `(${line}) Tj 0 -28 Td`).join(' ');
  const content = `BT /F1 18 Tf 72 720 Td ${text} ET`;
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Kids[3 0 R]/Count 1>>',
    '<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents 4 0 R/Resources<</Font<</F1 5 0 R>>>>>>',
    `<</Length ${content.length}>>stream\n${content}\nendstream`,
    '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>',
  ];
  let file = '%PDF-1.4\n';
  const places = objects.map((object, index) => {
    const place = file.length;
    file += `${index + 1} 0 obj${object}endobj\n`;
    return `${String(place).padStart(10, '0')} 00000 n \n`;
  });
  const size = objects.length + 1;
  const end = `trailer<</Root 1 0 R/Size ${size}>>\nstartxref\n${file.length}\n%%EOF\n`;
  file += `xref\n0 ${size}\n0000000000 65535 f \n${places.join('')}${end}`;
  return new Uint8Array(Buffer.from(file));
}
