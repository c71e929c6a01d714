/** The way to a new work order, for those who may create one. */
import { getPMO } from '../../core/session/session.ts';
import { bindEvent, getDOM } from '../../kit/controls/binding.ts';
import { createWorkOrder } from '../../records/new-work-order.ts';

export function bindCreateButton(id: string): void {
  const { vendorEmployee, vendorWOCreate } = getPMO();
  const button = getDOM(id);
  (button.closest('footer') ?? button).hidden = vendorEmployee && !vendorWOCreate;
  bindEvent(id, 'click', () => void createWorkOrder());
}
