// Which texts are numbers as they stand. Cells, formulas and files all ask here, so that
// a cell is a number for all of them or for none.

const numberText = /^-?(?:0|[1-9][0-9]*)(?:\.[0-9]+)?(?:e[+-]?[0-9]+)?$/i;

/** Numbers as a program writes them; "007", ".5", "+1" and "1." are texts. It may be too large for one: "1e999". */
export function isNumberText(text: string): boolean {
  return numberText.test(text);
}
