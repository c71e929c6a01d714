import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { commit, remove } from '../../core/store/store.ts';
import { registerPages, resetTo, transition } from '../../kit/pages.ts';
import { startClient } from '../../testing/client.ts';
import { find, press } from '../../testing/screen.ts';
import { registerInspections } from '../register.ts';
import { inspections } from '../repository.ts';

const WALK = {
  serviceRequestId: 17,
  inspectionTitle: 'Walk',
  isDynamicInspection: true,
  sections: [{ sectionId: 8, section: 'Lobby', parentSectionId: 1, parentSection: '1' }],
};

registerPages({ pageMenu: async () => ({ markup: '<h1>Menu</h1>' }) });
registerInspections();

/** Whether the server has the inspection. */
let isOnServer: boolean;

beforeEach(async () => {
  isOnServer = false;
  await startClient({
    session: { showInspections: true },
    server({ subTT, sr }) {
      if (subTT === 'GetSectionQuestions') return { sectionQuestions: [] };
      // It is a colleague's: the user's own list lacks it.
      if (!sr) return { hashcode: 1, data: [] };
      return isOnServer ? { data: [WALK] } : { success: false };
    },
  });
  await resetTo('pageMenu');
  onTestFinished(async () => {
    await resetTo('pageMenu');
  });
});

test('who reloads their data for an inspection gets that one, whoever has it', async () => {
  await transition('pageInspEdit', { id: '17' });
  await vi.waitFor(() => expect(find('btnReloadINSPData')).not.toBeNull());
  isOnServer = true;
  await press('btnReloadINSPData');
  await vi.waitFor(() => expect(find('inspTypeTitle')!.textContent).toContain('Walk'));
});

test('the sections of an inspection stay on screen when it leaves the device', async () => {
  await commit([[inspections.key('17'), JSON.stringify({ data: [WALK] })]]);
  await transition('pageSectionStatus', { id: '17' });
  const status = find('inspSectionStatus')!;
  await vi.waitFor(() => expect(status.textContent).toContain('Lobby'));
  await commit(remove([inspections.key('17')]));
  await vi.waitFor(async () => expect(await inspections.read('17')).toBeUndefined());
  await new Promise(requestAnimationFrame);
  expect(status.textContent).toContain('Lobby');
});
