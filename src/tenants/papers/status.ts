/** The badges for the server's status of certificates and leases. */
import type { Badge } from '../../kit/views/rows.ts';

type StatusBadges = Readonly<Record<string, Badge>>;

export const CERTIFICATE: StatusBadges = {
  red: { label: 'Expired', icon: 'warning', tone: 'bad' },
  orange: { label: 'Non-compliant', icon: 'warning', tone: 'bad' },
  yellow: { label: 'Expiring soon', icon: 'alarm', tone: 'warn' },
  gray: { label: 'None on file', icon: 'help' },
  green: { label: 'Compliant', icon: 'check', tone: 'good' },
  'self-insured': { label: 'Self-insured', icon: 'check', tone: 'good' },
};

export const LEASE: StatusBadges = {
  red: { label: 'Needs attention', icon: 'warning', tone: 'bad' },
  yellow: { label: 'Ends soon', icon: 'alarm', tone: 'warn' },
  missing: { label: 'No lease', icon: 'help', tone: 'warn' },
  green: { label: 'In order', icon: 'check', tone: 'good' },
};

/** An unknown status is shown as the server sends it. */
export function sayStatus(status: string, badges: StatusBadges): Badge {
  return badges[status] ?? { label: status, icon: 'info' };
}
