/** The way to a new work order, for those who may create one. */
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import { createWorkOrder, mayCreateWorkOrders } from '../../records/new-work-order.ts';

export function bindCreateButton(id: string): void {
  const button = getDOM(id);
  (button.closest('footer') ?? button).hidden = !mayCreateWorkOrders();
  bindEvent(id, 'click', () => void createWorkOrder());
}
