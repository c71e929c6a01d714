/** The digits to dial out of what somebody has written: extensions and remarks don't belong to them. */
export function dialled(phone: string): string {
  const [number = ''] = /\+?[\d(][\d\s().\-/]*/.exec(phone) ?? [];
  return number.replace(/[^+\d]/g, '');
}
