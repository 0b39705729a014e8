// The texts of print areas and print titles in workbook parts, such as
// 'Sales'!$1:$2,'Sales'!$A:$A.

import { columnLetters } from "../../../../core/model/cell-address";
import { quotedEnd } from "../../../../formula/formula-scanner";
import { printColumn } from "../../../print/print-setup";

/** The parts between the commas. A comma in a quoted worksheet name separates nothing. */
export function union(text: string): string[] {
  const ranges: string[] = [];
  let start = 0;
  let at = 0;
  while (at < text.length) {
    if (text[at] === "'") {
      const end = quotedEnd(text, at);
      if (end === undefined) throw new Error("Invalid quoted print range.");
      at = end;
    } else {
      if (text[at] === ",") {
        ranges.push(text.slice(start, at));
        start = at + 1;
      }
      at++;
    }
  }
  return [...ranges, text.slice(start)];
}

/** The letters of a column counted from 0. */
export function columnName(index: number): string {
  const letters = columnLetters(index + 1);
  printColumn(letters);
  return letters;
}
