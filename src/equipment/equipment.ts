/**
 * A machine or another thing in a building that is looked after, and the short row of it by which it is
 * found. The fields named here are clean; all others stay on the record as the server sent them.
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
    /** The server's id, or a placeholder until it has given one. */
    serviceRequestId: id(fields['serviceRequestId']),
    /** The placeholder under which a phone created it, '' for others. */
    externalMapping: placeholderIn(fields),
    /** The server gives it no change code. */
    fcode: '',
    ...texts(fields, 'name', 'status', 'categoryId', 'categoryName', 'make', 'model', 'assetTag'),
    critical: flag(fields['critical']),
    /** Floor, suite and where there, in words. */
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
    /** The same: photos and the road of all changes know a record by this name. */
    serviceRequestId: equipmentId,
    externalMapping: placeholderIn(fields),
    numberedAs: 'equipment ',
    fcode: '',
    buildingId: id(location['buildingId']),
    /** Made from what came with a task: the server has more. */
    isPartial: flag(fields['isPartial']),
    name: text(fields['name']),
    categoryId: id(fields['categoryId']),
    categoryName: text(fields['categoryName']),
    /** The id of one of the session's `equipmentStatusTypes`. */
    status: id(fields['status']),
    critical: flag(fields['critical']),
    /** Its template says whether it is critical. */
    isTemplateAssociated: flag(fields['isTemplateAssociated']),
    /** Otherwise its organization's own fields take the place of the usual ones. */
    isDefaultLayout: flag(fields['isDefaultLayout'] ?? true),
    layoutId: id(fields['layoutId']),
    layoutSections: list(fields['layoutSections'], decodeSection),
    location: overlay(location, {
      buildingId: id(location['buildingId']),
      /** Crosswise to their names: this is the floor's id, and `floorId` that of the suite. */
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

/** The id of something that may not be chosen: '' then. */
const node = (value: unknown) => (id(value) === '0' ? '' : id(value));

function decodeCode(value: unknown) {
  const fields = record(value);
  return overlay(fields as Fields, {
    /** What a scan reads. */
    externalKey: text(fields['externalKey']),
    ...texts(fields, 'createdBy', 'dateCreated'),
  });
}

export function rowOf(equipment: Equipment): EquipmentRow {
  const { make, model, assetTag } = equipment.details;
  return decodeRow({ ...equipment, make, model, assetTag, place: sayPlace(equipment.location) });
}
