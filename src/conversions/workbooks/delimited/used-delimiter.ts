// Finds what sets the columns of a CSV file apart. Where people write 1,5, their programs
// take semicolons.

import type { Delimiter } from "./parse-delimited";

/** Commas are often part of texts and numbers, so the others are tried first. */
const delimiters: readonly Delimiter[] = ["\t", ";", ","];

const mostRows = 1_000; // that are looked at

/** What each row has equally often, or else what most rows have. A comma where there is none. */
export function usedDelimiter(text: string): Delimiter {
  const rows = firstRows(text);
  const uniform = delimiters.filter((delimiter) => {
    const [first, ...others] = rows.map((row) => row.split(delimiter).length);
    return first! > 1 && others.every((fields) => fields === first);
  });
  if (uniform[0] === ";" && uniform[1] === ",") return semicolonOrComma(rows);
  if (uniform.length > 0) return uniform[0]!;
  const found = delimiters.map(
    (delimiter) => rows.filter((row) => row.replaceAll("; ", " ").includes(delimiter)).length,
  );
  const most = Math.max(...found);
  return most > 0 ? delimiters[found.indexOf(most)]! : ",";
}

/**
 * Each row has as many of both, so one kind stands in texts or numbers. In texts a blank often
 * follows, and lists such as red;blue have fewer semicolons than their row has commas.
 */
function semicolonOrComma(rows: readonly string[]): Delimiter {
  const count = (texts: readonly string[], mark: RegExp) =>
    texts.reduce((sum, text) => sum + (text.match(mark)?.length ?? 0), 0);
  const semicolons = count(rows, /;(?! )/g);
  const fields = rows.flatMap((row) => row.split(";"));
  const commas = count(
    fields.filter((field) => !decimalNumber.test(field)),
    /,(?! )/g,
  );
  return commas > 0 && commas >= semicolons ? "," : ";";
}

const decimalNumber = /^[^,]*\d,\d[^,]*$/;

const quoted = /"[^"]*"?/g;
/** Tried once in a run of empty lines: from each of them, a long run would take for ever. */
const lastLineEnds = /(?<![\r\n])[\r\n]+$/;

/** Without what stands in quotation marks. */
function firstRows(text: string): string[] {
  return text
    .replace(quoted, '"')
    .replace(lastLineEnds, "")
    .split(/\r\n?|\n/, mostRows);
}
