/** The badges of an incident, the same in the list and on its own screen. */
import { CRITICAL, type Badge } from '../kit/views/rows.ts';

export const badgesOf = ({ alert }: { readonly alert: boolean }): readonly Badge[] =>
  alert ? [CRITICAL] : [];
