/** What the work-order screens say. */
export const WORK_ORDERS = {} as const;
