/** Turns what is typed into capital letters. The cursor stays where it is, also within the text. */
export function capitalize(field: HTMLInputElement | HTMLTextAreaElement): string {
  const { selectionStart } = field;
  field.value = field.value.toUpperCase();
  field.setSelectionRange(selectionStart, selectionStart);
  return field.value;
}
