/** Work that journeys begin with. */
import { ISSUE_TYPES } from '../standin/data/workorders/issue-types.ts';
import { formFor } from '../standin/data/workorders/work-order-forms.ts';
import type { Organization } from '../standin/organization.ts';

/** The user's work orders that somebody has arrived at: they take comments. */
export const allUnderWay = (organization: Organization, user: string) =>
  organization.workOrdersOf(user).filter(({ arrivedAt, status }) => arrivedAt && status === 'Open');

/**
 * A work order under way, of this type. Unless another building is given, it requires a summary and has no
 * work clock.
 */
export function underWay(
  organization: Organization,
  user: string,
  issueType: string,
  building = 1202,
) {
  const order = allUnderWay(organization, user)[0]!;
  organization.changeWorkOrder(order.id, (one) => {
    one.building = organization.buildings.get(building)!;
    one.issueType = ISSUE_TYPES.find(({ name }) => name === issueType)!;
    one.form = formFor(issueType);
  });
  return order;
}
