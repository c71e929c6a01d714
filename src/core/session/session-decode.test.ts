import { expect, test } from 'vitest';
import { decodeSession } from './session-decode.ts';

const server = { protocol: 'https', endpoint: 'login.example' } as const;
const decode = (reply: unknown) => decodeSession(reply, server, 'https://privacy.example');

test('flags, numbers, ids and lists are read however the server writes them', () => {
  expect(
    decode({
      userId: 501,
      partyId: '77',
      showWO: 'true',
      showPM: true,
      showIncidents: 'false',
      userCanSubmitTimeCards: 0,
      intervalAutoSync: '15',
      manualSyncEnabled: 'true',
      costTypes: '[{"id":1,"name":"Labor"}]',
      quickReplyList: [{ value: 'On my way' }],
      otherTimeTypes: [
        { id: 4, name: 'Training', isActive: '1', requireComment: false },
        { id: 5, name: 'Travel', requireComment: 'Y' },
      ],
    }),
  ).toMatchObject({
    id: '501',
    lprty: '77',
    showWO: true,
    showPM: true,
    showIncidents: false,
    showTimeCards: false,
    pollingInterval: 15,
    syncMode: 'ON-DEMAND',
    costTypes: [{ id: '1', name: 'Labor' }],
    quickReplyList: ['On my way'],
    otherTimeTypes: [
      { id: '4', isActive: true, requireComment: false },
      { id: '5', isActive: false, requireComment: true },
    ],
  });
});

test('what the reply leaves out takes its default', () => {
  expect(
    decode({ showImpairments: true, lookInPastLimit: 0, configsImpairment: null }),
  ).toMatchObject({
    showImpairments: false,
    syncMode: 'AUTO',
    pollingInterval: 0,
    timeCardsPastMonthRange: 1,
    numDaysInWeek: 5,
    startDay: 0,
    jobStatus: [],
    configsImpairment: { duration: 8, restoration: 15, overdue: 5, frequency: 1 },
    referToBuildingAs: 'Building',
    privacyPolicyLink: 'https://privacy.example',
  });
});

test.each([
  [{ endpoint: 'a.example', protocol: 'http' }, 'https', 'a.example'],
  [{ endpoint: 'a.example:8443' }, 'https', 'a.example:8443'],
  [{ endpoint: 'localhost:8080', protocol: 'http' }, 'http', 'localhost:8080'],
  [{ endpoint: '127.0.0.1.example', protocol: 'http' }, 'https', '127.0.0.1.example'],
  [{ endpoint: 'a.example', protocol: 'javascript' }, 'https', 'a.example'],
  [{ endpoint: 'https://a.example/', protocol: 'https' }, 'https', 'a.example'],
  [{ endpoint: 'http://a.example' }, 'https', 'a.example'],
  [{ endpoint: null }, 'https', 'login.example'],
  [{}, 'https', 'login.example'],
])('later calls of %j go to %s://%s', (reply, protocol, endpoint) => {
  expect(decode(reply)).toMatchObject({ protocol, endpoint });
});
