/** The codes on doors. Each names a location in one of the user's buildings. */
import { getPMO } from '../../core/session/session.ts';
import { id, record, text } from '../../core/text/decode.ts';
import { codeList } from './code-list.ts';

export type LocationCode = ReturnType<typeof decodeLocationCode>;

function decodeLocationCode(value: unknown) {
  const fields = record(value);
  const node = (name: string) => (id(fields[name]) === '0' ? '' : id(fields[name]));
  return {
    qrCode: text(fields['qrCode']),
    buildingId: id(fields['buildingId']),
    floorId: node('floorId'),
    suiteId: node('suiteId'),
    inOficeLocationId: node('inOficeLocationId'),
    /** Who has added the code, and when. */
    fName: text(fields['fName']),
    lName: text(fields['lName']),
    dateAdded: text(fields['dateAdded']),
  } as const;
}

export const locationCodes = codeList({
  key: () => `GeneralPurposeQRCodesMetadata${getPMO().id}`,
  decode: decodeLocationCode,
  subTT: 'GetQrCodesWithBuildingIds',
  doing: 'Loading Codes',
  subject: 'Codes.',
});
