/** The changes that the server has accepted, in the order in which they arrived. */
import type { Organization } from '../standin/organization.ts';

const changes = ({ journal }: Organization) =>
  journal.filter(({ fsbmt, outcome }) => fsbmt && outcome === 'applied');

/** The `fsbmt` of each change: of all, or of one record. */
export const accepted = (organization: Organization, record?: { readonly id: number }): string[] =>
  changes(organization)
    .filter(({ parameters }) => !record || parameters.get('sr') === String(record.id))
    .map(({ fsbmt }) => fsbmt);

export const comments = (organization: Organization): string[] =>
  changes(organization)
    .filter(({ fsbmt }) => fsbmt === 'submitComment')
    .map(({ parameters }) => parameters.get('comment')!.trim());
