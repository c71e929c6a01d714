/** The number to dial, from a text that may have an extension or a remark around it. */
export function dialled(phone: string): string {
  const [number = ''] = /\+?[\d(][\d\s().\-/]*/.exec(phone) ?? [];
  return number.replace(/[^+\d]/g, '');
}
