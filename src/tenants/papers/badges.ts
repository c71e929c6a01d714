/**
 * The state of a tenant's certificates and leases for the dashboard, and what a tap on it opens: the only
 * critical one, all critical ones, or all.
 */
import type { Certificate, Lease, Tenant } from '../tenant.ts';

interface PaperBadge<Paper> {
  readonly status: string;
  /** The critical one, if it is the only one. */
  readonly paper?: Paper;
  /** Whether any is critical. */
  readonly isCritical: boolean;
}

export function certificateBadge(
  certificates: readonly Certificate[],
  { selfInsured }: Pick<Tenant, 'selfInsured'>,
): PaperBadge<Certificate> {
  if (selfInsured) return { status: 'self-insured', isCritical: false };
  return badge(certificates, 'gray', (statuses) => {
    return ['red', 'orange'].find((status) => statuses.includes(status)) ?? 'yellow';
  });
}

export function leaseBadge(leases: readonly Lease[]): PaperBadge<Lease> {
  return badge(leases, 'missing', (statuses) => {
    return statuses.find((status) => status !== 'yellow') ?? 'yellow';
  });
}

function badge<Paper extends { readonly alert: boolean; readonly status: string }>(
  papers: readonly Paper[],
  none: string,
  worstOf: (statuses: readonly string[]) => string,
): PaperBadge<Paper> {
  const critical = papers.filter(({ alert }) => alert);
  const [paper] = critical;
  if (!paper) return { status: papers.length > 0 ? 'green' : none, isCritical: false };
  if (critical.length === 1) return { status: paper.status, paper, isCritical: true };
  return { status: worstOf(critical.map(({ status }) => status)), isCritical: true };
}
