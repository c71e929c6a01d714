/** Modules that this organization does not use yet answer with lists of nothing, each in its own shape. */
import { listReply } from './lists.ts';
import type { Route } from './route.ts';

const emptyList: Route = ({ data }) => listReply(data, [], () => ({}));

export const EMPTY_LISTS: Record<string, Route> = {
  InspectionsList: emptyList,
  IncidentList: emptyList,
  GetImpairment: ({ data }) => ({ impairmentData: [], timestamp: data.latestCode }),
  getImpairmentTypes: () => ({ impairmentTypeData: [], notificationProfileData: [], bldgData: [] }),
};
