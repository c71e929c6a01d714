/** The text as a field has it: many servers write two characters for a line break, and fields only one. */
export const asInField = (text: string): string => text.replaceAll('\r\n', '\n');
