// Finds what sets the columns of a CSV file apart. Where people write 1,5, their programs
// take semicolons.

import type { Delimiter } from "./parse-delimited";

/** Commas are often part of texts and numbers, so the others are tried first. */
const delimiters: readonly Delimiter[] = ["\t", ";", ","];

const mostRows = 1_000; // that are looked at

/** What each row has equally often, or else what most rows have. A comma where there is none. */
export function usedDelimiter(text: string): Delimiter {
  const rows = delimitersByRow(text);
  const uniform = delimiters.find((delimiter) => {
    const [first, ...others] = rows.map((row) => row.split(delimiter).length);
    return first! > 1 && others.every((fields) => fields === first);
  });
  if (uniform) return uniform;
  // In texts a blank follows the semicolon.
  const others = delimitersByRow(text.replaceAll("; ", " "));
  const found = delimiters.map(
    (delimiter) => others.filter((row) => row.includes(delimiter)).length,
  );
  const most = Math.max(...found);
  return most > 0 ? delimiters[found.indexOf(most)]! : ",";
}

const quotedOrMark = /"[^"]*"?|\r\n?|\n|[\t;,]/g;
/** Tried once in a run of empty lines: from each of them, a long run would take for ever. */
const lastLineEnds = /(?<![\r\n])[\r\n]+$/;

/** Each row without anything but the delimiters that stand outside quotation marks. */
function delimitersByRow(text: string): string[] {
  const rows = [""];
  for (const [found] of text.replace(lastLineEnds, "").matchAll(quotedOrMark)) {
    if (found.startsWith('"')) continue;
    if (!/[\r\n]/.test(found)) rows[rows.length - 1] += found;
    else if (rows.length === mostRows) break;
    else rows.push("");
  }
  return rows;
}
