/** The button that opens the form of a new work order, for users who may create one. */
import { mayCreateWorkOrders } from '../../core/session/session.ts';
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import { createWorkOrder } from '../../records/new-work-order.ts';

export function bindCreateButton(id: string): void {
  const button = getDOM(id);
  (button.closest('footer') ?? button).hidden = !mayCreateWorkOrders();
  bindEvent(id, 'click', () => void createWorkOrder());
}
