/**
 * For a field that holds a number: whoever taps it and types means another one, and must not get 12
 * from the 1 that stood there. A second tap sets the cursor.
 *
 *     <input inputmode="decimal" @focus=${selectWhole} />
 */
export function selectWhole({ currentTarget }: Event): void {
  const field = currentTarget as HTMLInputElement;
  field.select();
  // The tap that led here still sets the cursor.
  field.addEventListener('click', () => field.select(), { once: true });
}
