// Worksheets as people make them, by chance: a list of sales with dates, money, texts and gaps,
// and formulas of any kind over it. The same seed gives the same worksheet.

import { sortingOrder } from "../../../src/workbook/edits/cells/sort-range";

export type Chance = (below: number) => number;

export function chance(seed: number): Chance {
  let state = (seed * 48_271) % 2_147_483_647 || 1;
  return (below) => {
    state = (state * 48_271) % 2_147_483_647;
    return state % below;
  };
}

const rows = 8;
const names = ["Äpfel", "Birnen", "Muller", "Müller", "nuts", "Özil", "Schmidt", "Straße"];
const words = [
  ...["north", "South", "east", "pear", "x*y", "12", ""],
  ...["5%", "1/5/2024", "1/31/2024", "2024-02-01", "12:30"],
];

/**
 * Values by address. Column A holds texts, B money, C dates, D anything; some have gaps. F is
 * sorted, with a number for each row beside it.
 */
export function randomData(next: Chance): Record<string, string | number> {
  const cells: Record<string, string | number> = {};
  const text = () => words[next(words.length)]!;
  for (let row = 1; row <= rows; row++) {
    cells[`A${row}`] = text();
    if (next(6) > 0) cells[`B${row}`] = (next(200_000) - 50_000) / 100;
    if (next(6) > 0) cells[`C${row}`] = 45_000 + next(500);
    const kind = next(4);
    if (kind > 0) cells[`D${row}`] = [text(), next(9), next(100) / 1_000][kind - 1]!;
  }
  const sorted = Array.from({ length: rows }, () => names[next(names.length)]!).sort(sortingOrder);
  for (const [at, name] of sorted.entries()) {
    cells[`F${at + 1}`] = name;
    cells[`G${at + 1}`] = at + 1;
  }
  return cells;
}

type Kind = "number" | "text" | "truth" | "cell" | "range" | "list";

/** What may stand for each kind. "#n" is a number, "#t" a text, "#b" a truth, "#c" a cell, "#r" a range, "#l" a list. */
const patterns: Record<Kind, string[]> = {
  cell: ["A#", "B#", "B#", "B#", "C#", "D#", "$B$#", "E#"],
  range: ["A1:A8", "B1:B8", "B1:B8", "$B$2:$B$7", "C1:C8", "D1:D8", "B1:C4", "E1:E3", "B:B"],
  list: ["#r", "#r", "#r", "#r*2", "#r>#n", "--(#r>#n)", "IFERROR(#r,0)", "ROW(#r)", "LEN(#r)"],
  number: [
    ...[
      "0",
      "1",
      "2",
      "0.1",
      "19%",
      "100",
      "1E3",
      "#c",
      "#c",
      "#c",
      "#c",
      "#n+#n",
      "#n-#n",
      "#n*#n",
    ],
    ...[
      "#n/#n",
      "-#n",
      "(#n)^2",
      "ROUND(#n,2)",
      "INT(#n)",
      "MOD(#n,7)",
      "ABS(#n)",
      "SUM(#l)",
      "SUM(#r)",
    ],
    ...[
      "SUM(#r)-#n",
      "AVERAGE(#r)",
      "MAX(#l)",
      "MIN(#r)",
      "COUNT(#l)",
      "COUNTA(#r)",
      "COUNTBLANK(#r)",
    ],
    ...[
      "COUNTIF(#r,#t)",
      'COUNTIF(#r,">"&#n)',
      "SUMIF(#r,#t,B1:B8)",
      'COUNTIF(C1:C8,">=1/1/2024")',
    ],
    ...['COUNTIF(D1:D8,">="&D#)', 'SUMIFS(B1:B8,D1:D8,">=1/15/2024",D1:D8,"<="&A#)'],
    ...['SUMIF(D1:D8,">5%",B1:B8)', 'SUMIFS(B1:B8,A1:A8,#t,B1:B8,">0")', "SUMPRODUCT(#l)"],
    ...[
      "SUMPRODUCT(B1:B8,D1:D8)",
      "MATCH(#t,A1:A8,0)",
      "VLOOKUP(#t,A1:D8,2,FALSE)",
      // Row 0 is the whole column, for which LibreOffice stores no result in XLS.
      "INDEX(B1:B8,1+ABS(#n))",
    ],
    ...[
      "LEN(#t)",
      "VALUE(#t)",
      "YEAR(#c)",
      "MONTH(C#)",
      "DATE(2024,#n,5)",
      "C#-C#",
      "ROW(#c)",
      "ROWS(#r)",
    ],
    ...[
      "IF(#b,#n,#n)",
      "IF(#b,#n)",
      "IFERROR(#n,0)",
      "LARGE(#r,2)",
      "SMALL(#r,1)",
      "MEDIAN(#r)",
      "RANK(#c,B1:B8)",
    ],
    ...[
      "PMT(0.05/12,60,#n)",
      "STDEV(#r)",
      "SUBTOTAL(9,#r)",
      "ROUND(#n*19%,2)",
      "SUM(B1:B8)-SUM(B1:B4)-SUM(B5:B8)",
    ],
    // In the formula's own column.
    ...["INDEX(E1:E8,#n)", "INDEX(E$1:E$8,#n)+5", "VLOOKUP(#t,A1:E8,5,FALSE)", "SUM(E$1:E#)"],
    ...["VLOOKUP(F#,F1:G8,2)", "MATCH(F#,F1:F8)", 'COUNTIF(F1:F8,"<"&F#)'],
    ...["COUNTIF(B1:B8,B1+B2-B2)", "MATCH(B3+B4-B4,B1:B8,0)"],
    ...[
      "FV(0.01,12,#n)",
      "ROUNDUP(#n,0)",
      "TRUNC(#n,1)",
      "POWER(#n,2)",
      "SQRT(#n)",
      "N(#c)",
      "WEEKDAY(C#)",
    ],
  ],
  text: [
    ...['"north"', '"n*"', '"12"', '"5%"', '""', "#c", "A#", "A#", "#t&#t", '#n&""', "LEFT(#t,2)"],
    ...[
      "UPPER(#t)",
      "TRIM(#t)",
      'TEXT(#n,"0.00")',
      'TEXT(C#,"d mmm yyyy")',
      "MID(#t,2,3)",
      "IF(#b,#t,#t)",
    ],
    ...[
      '_xlfn.TEXTJOIN(", ",TRUE,#l)',
      "_xlfn.CONCAT(#r)",
      'SUBSTITUTE(#t,"a","b")',
      "REPT(#t,2)",
      'IFERROR(#t,"none")',
    ],
  ],
  truth: [
    ...[
      "#n>#n",
      "#n=#n",
      "#n<=#n",
      "#t=#t",
      "#c=0",
      '#c=""',
      "#n=ROUND(#n,2)",
      "AND(#b,#b)",
      "OR(#b,#b)",
    ],
    ...[
      "NOT(#b)",
      "ISNUMBER(#c)",
      "ISBLANK(#c)",
      "ISERROR(#n)",
      "ISTEXT(#c)",
      "AND(#l)",
      "0.1+0.2=0.3",
      "B1+B2+B3=SUM(B1:B3)",
      "B#*1.19=B#+B#*0.19",
      "(B1+B2)/3=B1/3+B2/3",
      "SUM(B1:B8)<=SUM(B5:B8)+SUM(B1:B4)",
      "F#<F#",
      "EXACT(#t,#t)",
    ],
  ],
};

const places: Record<string, Kind> = {
  n: "number",
  t: "text",
  b: "truth",
  c: "cell",
  r: "range",
  l: "list",
};

/** Without "=". */
export function randomFormula(next: Chance, depth = 3): string {
  const kinds: Kind[] = ["number", "number", "number", "text", "truth"];
  return expression(kinds[next(kinds.length)]!, next, depth);
}

function expression(kind: Kind, next: Chance, depth: number): string {
  const all = patterns[kind];
  // The first patterns are the plain ones, at which it has to end.
  const pattern = all[next(depth > 0 ? all.length : Math.min(all.length, 6))]!;
  return pattern.replace(/#([ntbcrl])?/g, (_, place: string | undefined) =>
    place ? expression(places[place]!, next, depth - 1) : String(1 + next(rows)),
  );
}
