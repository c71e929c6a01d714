/** Opens the signature page for a work order, and saves the signature. */
import { sayPlace } from '../../../buildings/place.ts';
import { say } from '../../../kit/news.ts';
import { ask } from '../../../kit/pages.ts';
import { save } from '../../../records/save.ts';
import { workOrders } from '../../repository.ts';
import type { WorkOrder } from '../../work-order.ts';
import { addSignature } from '../changes.ts';

export async function sign(order: WorkOrder): Promise<void> {
  await ask('pageAddSignature', {
    title: order.buildingName || 'Add Signature',
    place: sayPlace(order),
    async keep(signature) {
      await save(workOrders, order, addSignature(signature, order));
      say('Signature saved');
    },
  });
}
