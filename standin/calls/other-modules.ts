/** Modules that this organization does not use yet answer with lists of nothing. */
import { listReply } from './lists.ts';
import type { Route } from './route.ts';

const emptyList: Route = ({ data }) => listReply(data, [], () => ({}));

export const EMPTY_LISTS: Record<string, Route> = {
  IncidentList: emptyList,
};
