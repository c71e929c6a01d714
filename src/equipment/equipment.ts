/**
 * A piece of equipment, such as a machine in a building, and its row in lists, decoded from what the server
 * sends. Fields that are not named here are kept as they came.
 */
import { sayPlace } from '../buildings/place.ts';
import { flag, id, list, overlay, record, text, texts, type Fields } from '../core/text/decode.ts';
import { placeholderIn } from '../records/reference.ts';
import { decodeSection } from './fields/layout.ts';

export type EquipmentRow = ReturnType<typeof decodeRow>;
export type Equipment = ReturnType<typeof decodeEquipment>;

export function decodeRow(value: unknown) {
  const fields = record(value);
  return {
    /** The server's id; a placeholder until it has assigned one. */
    serviceRequestId: id(fields['serviceRequestId']),
    /** The placeholder under which a phone created it, '' for others. */
    externalMapping: placeholderIn(fields),
    /** Equipment has no change code. */
    fcode: '',
    ...texts(fields, 'name', 'status', 'categoryId', 'categoryName', 'make', 'model', 'assetTag'),
    critical: flag(fields['critical']),
    /** The names of floor, suite and place. */
    place: text(fields['place']),
  } as const;
}

export function decodeEquipment(value: unknown) {
  const fields = record(value);
  const equipmentId = id(fields['id']);
  const location = record(fields['location']);
  const details = record(fields['details']);
  const measurements = record(fields['measurements']);
  return overlay(fields, {
    id: equipmentId,
    /** The same id, under the name that all records have. */
    serviceRequestId: equipmentId,
    externalMapping: placeholderIn(fields),
    numberedAs: 'equipment ',
    fcode: '',
    buildingId: id(location['buildingId']),
    /** Whether it has only what came with a task, and not the full record. */
    isPartial: flag(fields['isPartial']),
    name: text(fields['name']),
    categoryId: id(fields['categoryId']),
    categoryName: text(fields['categoryName']),
    /** The id of one of the session's `equipmentStatusTypes`. */
    status: id(fields['status']),
    critical: flag(fields['critical']),
    /** Whether it has a template, which decides if it is critical. */
    isTemplateAssociated: flag(fields['isTemplateAssociated']),
    /**
     * Whether it has the usual fields. If not, it has those of `layoutSections`, which its organization has
     * defined.
     */
    isDefaultLayout: flag(fields['isDefaultLayout'], true),
    layoutId: id(fields['layoutId']),
    layoutSections: list(fields['layoutSections'], decodeSection),
    location: overlay(location, {
      buildingId: id(location['buildingId']),
      /**
       * The server's names are misleading: `locationId` is the id of the floor, and `floorId` that of the
       * suite.
       */
      locationId: node(location['locationId']),
      floorId: node(location['floorId']),
      ...texts(location, 'building', 'floor', 'suite', 'location'),
    }),
    details: overlay(details, {
      ...texts(details, ...DETAILS),
      vendorId: node(details['vendorId']),
      vendorName: text(details['vendorName']),
      notes: text(details['notes']),
    }),
    measurements: overlay(measurements, texts(measurements, ...MEASUREMENTS)),
    qrCodes: list(fields['qrCodes'], decodeCode),
    closedTasks: {
      data: list(record(fields['closedTasks'])['data'], (task) =>
        overlay(record(task), texts(record(task), 'taskId', 'taskName', 'assignTo')),
      ),
    },
    documents: list(fields['documents'], record),
  } as const);
}

const DETAILS = [
  'make',
  'model',
  'serialNumber',
  'assetTag',
  'supplier',
  'website',
  'purchasedOn',
  'warranty',
] as const;
const MEASUREMENTS = ['hp', 'voltage', 'amperage', 'rpm'] as const;

/** An id; '' for the server's 0, which stands for none. */
const node = (value: unknown) => (id(value) === '0' ? '' : id(value));

function decodeCode(value: unknown) {
  const fields = record(value);
  return overlay(fields as Fields, {
    /** The text that a scan reads. */
    externalKey: text(fields['externalKey']),
    ...texts(fields, 'createdBy', 'dateCreated'),
  });
}

export function rowOf(equipment: Equipment): EquipmentRow {
  const { make, model, assetTag } = equipment.details;
  return decodeRow({ ...equipment, make, model, assetTag, place: sayPlace(equipment.location) });
}
