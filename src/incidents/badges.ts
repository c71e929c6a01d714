/** What sets an incident apart, in the same words in the list and on its own screen. */
import type { Badge } from '../kit/views/rows.ts';

const CRITICAL: Badge = { label: 'Critical', icon: 'flag', tone: 'bad' };

export const badgesOf = ({ alert }: { readonly alert: boolean }): readonly Badge[] =>
  alert ? [CRITICAL] : [];
