import { expect, test } from 'vitest';
import { decodeBuilding } from '../../../buildings/building.ts';
import { addition } from '../../../core/queue/touched-parts.ts';
import { getPropsReq } from '../../../core/queue/write.ts';
import { decodeSession } from '../../../core/session/session-decode.ts';
import { STRINGS } from '../../../core/strings/strings.ts';
import { decodeWorkOrder } from '../../work-order.ts';
import { faultsIn, lacksLabor, isSignatureReplaced, type Closing } from './rules.ts';

const { SUMMARY_REQUIRED, COMMENT_REQUIRED, LABOR_BEFORE_CLOSING, SIGNATURE_REQUIRED } = STRINGS;

/** Everything is asked for, and nothing is there. */
const BUILDING = {
  isCommentRequired: true,
  issueTypes: [
    { id: 5, mobileRequireSignature: 'true' },
    { id: 6, mobileRequireSignature: false },
  ],
};
const ORDER = { categoryIssueId: 5 };

function faults(
  closing: Closing,
  text: string,
  order: object = {},
  building: object = {},
): string[] {
  const session = { onCloseRequireTimeWO: 'true' };
  const server = { protocol: 'https', endpoint: 'example.com' } as const;
  const props = {
    order: decodeWorkOrder({ ...ORDER, ...order }),
    building: decodeBuilding({ ...BUILDING, ...building }),
    session: decodeSession(session, server, ''),
  };
  return faultsIn(closing, props, text);
}

test('Each way to the end has its own order, and completing needs no labor', () => {
  expect(faults('closeTask', ' ')).toEqual([
    SUMMARY_REQUIRED,
    LABOR_BEFORE_CLOSING,
    SIGNATURE_REQUIRED,
  ]);
  expect(faults('submitCommentandClose', '')).toEqual([
    LABOR_BEFORE_CLOSING,
    SUMMARY_REQUIRED,
    SIGNATURE_REQUIRED,
  ]);
  expect(faults('submitCommentandComplete', '')).toEqual([SUMMARY_REQUIRED, SIGNATURE_REQUIRED]);
});

test('What is there, or was never asked for, is no fault; what waits to be sent is there', () => {
  const labor = {
    history: [{ details: 'Added Labor: 1 hours of labor pending', isPending: true }],
  };
  const signature = { documents: [{ isSignature: 'true' }] };
  expect(faults('closeTask', 'Done', labor)).toEqual([SIGNATURE_REQUIRED]);
  expect(faults('closeTask', 'Done', signature)).toEqual([LABOR_BEFORE_CLOSING]);
  expect(faults('closeTask', 'Done', { ...labor, documents: [{ isSignature: false }] })).toEqual([
    SIGNATURE_REQUIRED,
  ]);
  expect(faults('closeTask', 'Done', { ...labor, categoryIssueId: 6 })).toEqual([]);
  expect(faults('closeTask', '', { ...labor, ...signature })).toEqual([SUMMARY_REQUIRED]);
  expect(
    faults('closeTask', '', { ...labor, ...signature }, { getPromptForOptionDisp: 'Comment' }),
  ).toEqual([COMMENT_REQUIRED]);
  expect(faults('closeTask', '', { ...labor, ...signature }, { isCommentRequired: false })).toEqual(
    [],
  );
});

test('A refused signature is replaced by another one, not by itself or another refused one', () => {
  const signed = (b64name: string) =>
    getPropsReq(
      { fsbmt: 'AddDocument', b64name },
      { module_name: 'workorders', touches: addition('signature') },
    );
  const refused = [signed('1.png'), signed('2.png')] as const;
  const isReplaced = (...names: readonly string[]) => {
    const documents = names.map((filename) => ({ isSignature: true, filename }));
    return isSignatureReplaced(decodeWorkOrder({ documents }), refused[0], refused);
  };
  expect(isReplaced('1.png', '2.png')).toBe(false);
  expect(isReplaced('1.png', '3.png')).toBe(true);
});

test.each([
  ['a technician', {}, true],
  ['a vendor who only completes', { vendorEmployee: 'true', isShowComplete: 'true' }, false],
  ['a vendor who closes', { vendorEmployee: 'true' }, true],
  [
    'a vendor with more rights',
    { vendorEmployee: 'true', isShowComplete: 'true', superVendor: 'true' },
    true,
  ],
])('The hours of %s count as labor that closing needs: %s', (_user, rights, isLabor) => {
  const server = { protocol: 'https', endpoint: 'example.com' } as const;
  const session = decodeSession({ onCloseRequireTimeWO: 'true', ...rights }, server, '');
  expect(lacksLabor({ order: decodeWorkOrder(ORDER), session })).toBe(isLabor);
});
