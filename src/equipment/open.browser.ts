import { expect, test } from 'vitest';
import { attempt } from '../kit/failures.ts';
import { startClient } from '../testing/client.ts';
import { fillDisk, useSmallDisk } from '../testing/disk.ts';
import { findEquipment, getEquipmentById } from './loaders.ts';
import { openEquipment } from './open.ts';

const notes = crypto.getRandomValues(new Uint8Array(5000)).join();
const PUMP = { id: 71, name: 'Pump', notes, details: { notes } };

test.each([
  ['that only its task’s list knows', () => openEquipment({ id: '71', buildingId: '5' }, PUMP)],
  ['that was scanned', () => findEquipment(getEquipmentById('71'))],
])(
  'who looks at a machine %s on a full disk hears why it doesn’t open, and of no change',
  async (_, look) => {
    await useSmallDisk(400_000);
    const { said } = await startClient({ server: () => ({ equipmentData: [PUMP] }) });
    await fillDisk();
    await attempt(look);
    expect(said).toEqual([expect.stringContaining('no room left for your data')]);
  },
);
