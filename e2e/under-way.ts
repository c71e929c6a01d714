/** Work that journeys begin with. */
import { ISSUE_TYPES } from '../standin/data/workorders/issue-types.ts';
import { formFor } from '../standin/data/workorders/work-order-forms.ts';
import type { Organization } from '../standin/organization.ts';

/** One that is under way, of this type, in a building that wants a summary and has no work clock, or in another. */
export function underWay(
  organization: Organization,
  user: string,
  issueType: string,
  building = 1202,
) {
  const order = organization
    .workOrdersOf(user)
    .find(({ arrivedAt, status }) => arrivedAt && status === 'Open')!;
  organization.changeWorkOrder(order.id, (one) => {
    one.building = organization.buildings.get(building)!;
    one.issueType = ISSUE_TYPES.find(({ name }) => name === issueType)!;
    one.form = formFor(issueType);
  });
  return order;
}
