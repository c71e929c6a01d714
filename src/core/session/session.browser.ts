import { beforeEach, expect, test } from 'vitest';
import { device } from '../../device/bridge.ts';
import { startClient } from '../../testing/client.ts';
import { chooseEndpoint, restoreEndpoint } from './endpoint.ts';
import { setMode } from '../modes.ts';
import {
  clearPMO,
  forgetToken,
  getPMO,
  NOBODY,
  onSession,
  refreshPMO,
  setPMO,
  updatePMO,
} from './session.ts';
import { getKV, setKV } from '../store/store.ts';

const ann = { userId: 1, name: 'Ann', endpoint: 'a.example', QTOK: 'anns-token' };
const ben = { userId: 2, name: 'Ben', endpoint: 'a.example', QTOK: 'bens-token' };

beforeEach(async () => {
  setMode('chkSyncModeValue', '');
  await startClient({ session: null });
});

test('before a login the calls go to the server chosen on this device', async () => {
  await chooseEndpoint('https://staging.example');
  expect(getPMO()).toMatchObject({ protocol: 'https', endpoint: 'staging.example' });
  await setKV('endpoint0', '');
  await restoreEndpoint();
  expect(getPMO()).toMatchObject({ protocol: 'http', endpoint: location.host });
});

test('nobody is logged in before the first login', async () => {
  expect(await refreshPMO()).toBe(false);
  expect(getPMO()).toMatchObject({ id: NOBODY, username: 'None', QTOK: '', syncMode: 'ON-DEMAND' });
});

test('a session is there again after a restart, and its token never lies in the clear', async () => {
  await setPMO(ann);
  await updatePMO({ hasGeolocationAgreement: true });
  expect(await getKV('lastPMO')).not.toContain(ann.QTOK);

  clearPMO();
  expect(getPMO().id).toBe(NOBODY);
  expect(await refreshPMO()).toBe(true);
  expect(getPMO()).toMatchObject({ id: '1', QTOK: ann.QTOK, hasGeolocationAgreement: true });
});

test('a login answered while the last session is still being read wins', async () => {
  await setPMO(ann);
  clearPMO();
  const reading = refreshPMO();
  void setPMO({ ...ann, QTOK: 'newer' });
  await reading;
  expect(getPMO().QTOK).toBe('newer');
});

test('a forgotten token is gone for good, and only the own one', async () => {
  await setPMO(ann);
  await setPMO(ben);
  await forgetToken();
  expect(getPMO().QTOK).toBe('');
  await refreshPMO();
  expect(getPMO()).toMatchObject({ username: 'Ben', QTOK: '' });
  expect(await device.vault.getSecret('QTOK a.example 1')).toBe(ann.QTOK);
});

test("the user's own sync mode goes before the server's, for as long as it stands", async () => {
  setMode('chkSyncModeValue', 'AUTO');
  expect(getPMO().syncMode).toBe('ON-DEMAND');
  await setPMO({ ...ann, manualSyncEnabled: true });
  expect(getPMO().syncMode).toBe('AUTO');
  setMode('chkSyncModeValue', '');
  expect(getPMO().syncMode).toBe('ON-DEMAND');
});

test('listeners hear of each change until their signal ends', async () => {
  const heard: string[] = [];
  const stop = new AbortController();
  onSession((session) => heard.push(`${session.username} ${session.syncMode}`), stop.signal);
  await setPMO(ann);
  setMode('chkSyncModeValue', 'ON-DEMAND');
  stop.abort();
  clearPMO();
  expect(heard).toEqual(['Ann AUTO', 'Ann ON-DEMAND']);
});
