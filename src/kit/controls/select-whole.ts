/**
 * Selects the whole number when the user taps its field, so that typing replaces it: whoever types a 2 where
 * a 1 stands must not get 12. A second tap sets the cursor.
 *
 *     <input inputmode="decimal" @focus=${selectWhole} />
 */
export function selectWhole({ currentTarget }: Event): void {
  const field = currentTarget as HTMLInputElement;
  field.select();
  // The click comes after the focus, and would replace the selection by a cursor.
  field.addEventListener('click', () => field.select(), { once: true });
}
