// Several hundred formulas of every family, and the workbook that they calculate with.

import { smallWorkbook, type TypedCells } from "../../../src/calculation/testing/small-workbook";
import type { WorkbookModel } from "../../../src/workbook/model/workbook-model";

const data: TypedCells = {};
const columns: Record<string, (string | number | boolean | undefined)[]> = {
  A: [5, 3, -2.5, 8, 0, 13, 1, 21, 2, 34], // unsorted numbers
  B: [1, 2, 3, 5, 8, 13, 21, 34, 55, 89], // sorted numbers
  C: ["pear", "Apple", "fig", "banana", "apple pie", "Cherry", "x*y", "10", "", "date"],
  D: [1, "two", true, undefined, 5, "6", false, undefined, 9, "ten"], // of every kind
  E: [-1000, 300, 420, 680, 120, -50, 90, 10, 20, 5], // payments
  F: ["apple", "banana", "cherry", "date", "elder", "fig", "grape", "kiwi", "lemon", "mango"],
};
for (const [column, values] of Object.entries(columns))
  values.forEach((value, row) => {
    if (value !== undefined) data[`${column}${row + 1}`] = value;
  });
Object.assign(data, { G1: "=1/0", G2: "=NA()", G3: "=SUM(A1:A3)", G4: '="7"', G5: '=""' });

/** A table named Sales, with headings that files write otherwise than people do. */
const table: TypedCells = {
  ...{ A1: "Region", B1: "Bob's", C1: "Net price", D1: "Total" },
  ...{ A2: "north", B2: 1, C2: 10, D2: "=[@Bob's]*[@Net price]" },
  ...{ A3: "south", B3: 2, C3: 20, D3: "=[@Bob's]*[@Net price]" },
  ...{ A4: "north", B4: 3, C4: 30, D4: "=[@Bob's]*[@Net price]" },
};

/** Puts every argument in the place of "#". */
export function each(template: string, ...args: (string | number)[]): string[] {
  return args.map((argument) => template.replaceAll("#", String(argument)));
}

const numbers = [0, 1, -1, 2.5, -2.5, 0.1, 1234.5678, -7, 100];
const values = ["Data!A1", "Data!D2", "Data!D3", "Data!D4", "Data!G1", '"12"', '"x"', "TRUE"];

export const formulas: Record<string, string[]> = {
  operators: [
    "1+2*3-4/5",
    "-2^2",
    "2^3^2",
    "2^-1",
    "50%+1",
    "5&6",
    '1.5&" "&TRUE',
    "1/3&1/7",
    "0.1+0.2&1",
    "1=1",
    '"a"="A"',
    '"a"<"B"',
    "1<2",
    '10<"9"',
    '"z"<TRUE',
    "Data!D4=0",
    'Data!D4=""',
    "Data!D4=FALSE",
    "Data!A1*Data!D3",
    "Data!A1/Data!D4",
    '"3"*"4"',
    "Data!G1+1",
    "Data!G2",
    "Total*2",
    "SUM(Prices)",
  ],
  aggregates: each(
    "#",
    ...["SUM", "AVERAGE", "COUNT", "COUNTA", "MIN", "MAX", "PRODUCT"].flatMap((name) => [
      `${name}(Data!A1:A10)`,
      `${name}(Data!D1:D10)`,
      `${name}(Data!C1:C3)`,
      `${name}(Data!A1:B5,Data!D1:D10,7)`,
      `${name}(1,TRUE,3)`,
      `${name}(Data!G1:G3)`,
    ]),
    "COUNTBLANK(Data!D1:D10)",
    "COUNTBLANK(Data!G1:G5)",
    ...[1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 101, 109].map((code) => `SUBTOTAL(${code},Data!B1:B10)`),
  ),
  math: [
    ...[
      "ABS",
      "INT",
      "SIGN",
      "SQRT",
      "EVEN",
      "ODD",
      "EXP",
      "SIN",
      "COS",
      "TAN",
      "RADIANS",
      "DEGREES",
    ].flatMap((name) => each(`${name}(#)`, ...numbers, ...values)),
    ...["LN", "LOG10"].flatMap((name) => each(`${name}(#)`, 1, 2, 0, -1, 1000, 1e-5)),
    ...["ROUND", "ROUNDUP", "ROUNDDOWN", "TRUNC"].flatMap((name) =>
      [2, 0, -2].flatMap((digits) => each(`${name}(#,${digits})`, ...numbers, 1.005, 2.675, -0.5)),
    ),
    ...["MOD", "POWER", "CEILING", "FLOOR"].flatMap((name) =>
      [3, 0.5, -2].flatMap((other) => each(`${name}(#,${other})`, ...numbers)),
    ),
    ...["LOG(8,2)", "LOG(1000)", "LOG(81,3)", "LOG(5,1)", "LOG(2,0.5)", "PI()"],
    ...[
      "GCD(12,18,30)",
      "LCM(4,6,10)",
      "GCD(0,5)",
      "FACT(0)",
      "FACT(10)",
      "FACT(170)",
      "FACT(171)",
    ],
    ...["FACT(5.9)", "COMBIN(10,3)", "COMBIN(3,10)", "COMBIN(49,6)", "COMBIN(5,0)", "FACT(-1)"],
    "SUMPRODUCT(Data!A1:A10,Data!B1:B10)",
    "SUMPRODUCT(Data!A1:A10)",
    "SUMPRODUCT(Data!A1:A3,Data!B1:B4)",
  ],
  logic: [
    "IF(1>2,3,4)",
    "IF(1>2,3)",
    "IF(Data!D4,1,2)",
    'IF("x",1,2)',
    "IF(Data!A1>3,Data!F1,Data!F2)",
    "IFS(1>2,1,2>1,2)",
    "IFS(FALSE,1)",
    "IFERROR(1/0,7)",
    "IFERROR(Data!A1,7)",
    "IFNA(NA(),7)",
    "IFNA(1/0,7)",
    "AND(TRUE,1)",
    "AND(Data!D1:D3)",
    "OR(FALSE,0)",
    "OR(Data!D1:D10)",
    "NOT(0)",
    "NOT(Data!D4)",
    "CHOOSE(2,5,6,7)",
    "CHOOSE(4,5,6,7)",
    "CHOOSE(2.9,5,6,7)",
    'SWITCH(2,1,"a",2,"b")',
    'SWITCH(5,1,"a","none")',
    'SWITCH(5,1,"a")',
    ...[
      "ISBLANK",
      "ISNUMBER",
      "ISTEXT",
      "ISLOGICAL",
      "ISNONTEXT",
      "ISERROR",
      "ISERR",
      "ISNA",
      "N",
      "TYPE",
    ].flatMap((name) => each(`${name}(#)`, ...values, "Data!G2", "Data!G5", "Data!C1", "1/0")),
    ...each("ERROR.TYPE(#)", "1/0", "NA()", "Data!G1", "Data!A1", "#NUM!"),
    "ISREF(Data!A1)",
    "ISREF(5)",
    "ISFORMULA(Data!G1)",
    "ISFORMULA(Data!A1)",
  ],
  text: [
    ...["LEN", "UPPER", "LOWER", "PROPER", "TRIM", "CLEAN"].flatMap((name) =>
      each(`${name}(#)`, '"  John  o\'neil-smith 2nd "', "Data!C5", "Data!A3", "TRUE", '"ÄÖß"'),
    ),
    ...["LEFT", "RIGHT"].flatMap((name) =>
      each(`${name}("hello"#)`, "", ",2", ",0", ",99", ",-1", ",2.9"),
    ),
    ...each('MID("hello",#)', "2,3", "1,99", "9,2", "0,2", "2,0", "2,-1"),
    ...each('FIND(#,"Banana")', '"a"', '"A"', '"na",4', '""', '"x"', '"a",99'),
    ...each('SEARCH(#,"Banana")', '"A"', '"n?n"', '"b*n"', '"~*"', '"x"', '""'),
    'FIND("a","Banana",3)',
    'SEARCH("a","Banana",3)',
    'SUBSTITUTE("banana","a","o")',
    'SUBSTITUTE("banana","a","o",2)',
    'SUBSTITUTE("banana","","o")',
    'REPLACE("banana",2,3,"XY")',
    'REPLACE("banana",99,3,"XY")',
    'REPT("ab",3)',
    'REPT("ab",0)',
    'REPT("ab",-1)',
    'EXACT("a","A")',
    'EXACT("a","a")',
    'CONCAT("a",1,TRUE)',
    "CONCAT(Data!F1:F3)",
    'CONCATENATE("a",1,Data!D4,"b")',
    'TEXTJOIN(", ",TRUE,Data!F1:F3,"",1)',
    'TEXTJOIN(", ",FALSE,Data!F1:F3,"",1)',
    ...each("VALUE(#)", '"12.5"', '"12%"', '"$1,234.50"', '"x"', '""', '" 7 "', "5"),
    ...[
      "0",
      "0.00",
      "#,##0.00",
      "0%",
      "0.0E+00",
      "yyyy-mm-dd",
      "d mmmm yyyy",
      "hh:mm",
      "[h]:mm",
      "# ?/?",
      '"x"0',
      "0;(0)",
      "@",
    ].flatMap((code) =>
      [1234.567, -0.5, 45000.75, 0].map((n) => `TEXT(${n},"${code.replaceAll('"', '""')}")`),
    ),
  ],
  dates: [
    ...each(
      "DATE(#)",
      "2024,2,29",
      "2023,2,29",
      "2024,13,1",
      "2024,0,1",
      "2024,1,0",
      "1900,3,1",
      "99,1,1",
    ),
    ...["YEAR", "MONTH", "DAY"].flatMap((name) =>
      each(`${name}(#)`, "45000", "45000.9", "61", "DATE(2000,2,29)", "2958465", "-1"),
    ),
    "YEAR(TODAY())-YEAR(NOW())",
    "INT(NOW())-TODAY()",
  ],
  lookups: [
    ...each(
      "VLOOKUP(#)",
      "5,Data!B1:F10,5,FALSE",
      "6,Data!B1:F10,5,FALSE",
      "6,Data!B1:F10,5",
      "0,Data!B1:F10,5",
    ),
    ...each(
      "VLOOKUP(#)",
      "5,Data!B1:F10,9,FALSE",
      "5,Data!B1:F10,0,FALSE",
      '"fig",Data!C1:F10,4,FALSE',
    ),
    ...each(
      "VLOOKUP(#)",
      '"b*",Data!C1:F10,4,FALSE',
      '"B?nana",Data!C1:F10,4,FALSE',
      "99,Data!B1:F10,5",
    ),
    ...each(
      "VLOOKUP(5,Data!B1:D10,3,FALSE)#", // a blank cell
      ...["", '&"x"', '=""', "=0", "*-1", '*-1&"x"'],
    ),
    ...each(
      '#&"x"',
      ...["INDEX(Data!D1:D10,4)", "IF(TRUE,Data!D4)", "IFERROR(Data!D4,1)", "N(Data!D4)"],
    ),
    ...each("HLOOKUP(#)", "1,Data!A1:F3,2,FALSE", "5,Data!A1:B3,3,FALSE", '"x",Data!A1:F3,2,FALSE'),
    ...each(
      "MATCH(#)",
      "5,Data!B1:B10,0",
      "6,Data!B1:B10",
      "6,Data!B1:B10,1",
      "0,Data!B1:B10",
      "6,Data!B1:B10,0",
    ),
    ...each(
      "MATCH(#)",
      '"cherry",Data!F1:F10,0',
      '"c*",Data!F1:F10,0',
      '"cz",Data!F1:F10',
      "99,Data!B1:B10,1",
    ),
    ...each(
      "INDEX(#)",
      "Data!A1:C3,2,3",
      "Data!A1:A10,4",
      "Data!A1:C3,4,1",
      "Data!D1:D10,4",
      "Data!A1:F1,3",
    ),
    "SUM(INDEX(Data!A1:C3,0,1))",
    "SUM(Data!A1:INDEX(Data!A1:A10,3))",
    "SUM(OFFSET(Data!A1,1,0,3,1))",
    "OFFSET(Data!A1,2,1)",
    "OFFSET(Data!A1,-1,0)",
    ...each("ROW(#)", "Data!B7", "Data!B7:B9"),
    ...each("COLUMN(#)", "Data!B7", "Data!C7:D9"),
    ...each("ROWS(#)", "Data!B7:C9", "Data!A1"),
    ...each("COLUMNS(#)", "Data!B7:C9", "Data!A1"),
    ...each("ADDRESS(#)", "2,3", "2,3,4", "2,3,2", '2,3,1,TRUE,"Data"', "0,1"),
  ],
  tables: [
    "SUM(Sales[Bob's])",
    "SUM(Sales[[Bob's]:[Net price]])",
    "COUNTA(Sales[[#All],[Region]])",
    "SUM(sales[[#Data],[total]])",
    'SUMIF(Sales[Region],"north",Sales[Total])',
    "SUMPRODUCT(Sales[Bob's],Sales[Net price])",
    "INDEX(Sales[Total],3)",
    "MATCH(2,Sales[Bob's],0)",
  ],
  criteria: [
    ...each("COUNTIF(Data!A1:A10,#)", 5, '">3"', '"<>5"', '"<=0"', '"5"', "TRUE"),
    ...each(
      "COUNTIF(Data!C1:C10,#)",
      '"apple*"',
      '"APPLE"',
      '"*a*"',
      '"x~*y"',
      '"?ig"',
      '""',
      '"<>"',
      "10",
      '">c"',
    ),
    ...each("COUNTIF(Data!D1:D10,#)", '"6"', "6", "TRUE", '""', '"<>"', '">2"', '"t*"'),
    'COUNTIFS(Data!A1:A10,">1",Data!B1:B10,"<50")',
    'SUMIF(Data!A1:A10,">3")',
    'SUMIF(Data!C1:C10,"*a*",Data!B1:B10)',
    'SUMIFS(Data!B1:B10,Data!A1:A10,">1",Data!C1:C10,"*a*")',
    'AVERAGEIF(Data!A1:A10,">3")',
    'AVERAGEIF(Data!A1:A10,">999")',
    'AVERAGEIFS(Data!B1:B10,Data!A1:A10,">1")',
  ],
  statistics: [
    ...["MEDIAN", "STDEV", "STDEV.S", "STDEV.P", "VAR", "VAR.S", "VAR.P"].flatMap((name) =>
      each(`${name}(#)`, "Data!A1:A10", "Data!D1:D10", "1,2,3,4", "5", "Data!C1:C3"),
    ),
    ...["LARGE", "SMALL"].flatMap((name) => each(`${name}(Data!A1:A10,#)`, 1, 3, 10, 11, 0)),
    ...each("RANK.EQ(#)", "5,Data!A1:A10", "5,Data!A1:A10,1", "6,Data!A1:A10"),
    ...["CORREL", "SLOPE", "INTERCEPT"].map((name) => `${name}(Data!A1:A10,Data!B1:B10)`),
  ],
  finance: [
    ...["PMT", "PV", "FV", "NPER"].flatMap((name) =>
      each(
        `${name}(#)`,
        "0.01,24,1000",
        "0.005,360,-200000",
        "0,12,1200",
        "0.01,24,1000,500",
        "0.01,24,-1000,0,1",
      ),
    ),
    ...["IPMT", "PPMT"].flatMap((name) =>
      each(
        `${name}(#)`,
        "0.01,1,24,1000",
        "0.01,24,24,1000",
        "0.01,5,24,1000,0,1",
        "0.01,1,24,1000,0,1",
        "0.01,25,24,1000",
      ),
    ),
    ...["CUMIPMT", "CUMPRINC"].flatMap((name) =>
      each(
        `${name}(#)`,
        "0.01,24,1000,1,12,0",
        "0.01,24,1000,1,12,1",
        "0.01,24,1000,13,24,0",
        "0.01,24,1000,5,2,0",
      ),
    ),
    ...each("RATE(#)", "24,-50,1000", "360,-1199.1,200000", "10,0,-100,200", "48,-200,8000,0,1"),
    "NPV(0.1,Data!E1:E5)",
    "NPV(0.1,100,200,300)",
    "IRR(Data!E1:E5)",
    "IRR(Data!E1:E10,0.2)",
    "MIRR(Data!E1:E5,0.1,0.12)",
    "SLN(10000,1000,5)",
    ...each("SYD(10000,1000,5,#)", 1, 5, 6),
    ...each("DDB(10000,1000,5,#)", 1, 3, 5, "2,1.5"),
  ],
};

formulas.edges = [
  ...["ROUND(2.5,1.9)", "CEILING(-2.5,-1)", "FLOOR(-2.5,-1)", "GCD(12.7,18.2)"],
  "SMALL(Data!A1:A10,1.5)",
  'MATCH("cherry~",Data!F1:F10,0)',
  "MATCH(Data!A1:A1,Data!B1:B10,0)",
  ...each("COUNTIF(Data!F1:F10,#)", '"~cherry"', '"cherry~"', '" date"', '"=<5"'),
  ...["SUM(+Data!A1)", "SUM(Data!G4,1)", "AVERAGE(Data!C1:C2,)", "MIN(Data!A1,)"],
  ...each("COUNT(#)", "1,", '"2"', '"x"', "1/0", "IF(FALSE,Data!A1)"),
  ...each("AND(#)", "FALSE,1/0", "TRUE,"),
  ...each("CHOOSE(#)", "TRUE,5,6", '"2",5,6'),
  ...["NPV(0.1,TRUE)", "DDB(10000,1000,2,1,0.5)", "PMT(0.1,10,1000,,0.5)"],
  ...['YEAR("2024-05-06")', "ADDRESS(2.9,1)", 'TEXT("x","0")', 'TEXT(5,"")'],
  'TEXTJOIN(Data!F1:F2,TRUE,"a","b","c")',
  ...["SUBTOTAL(9,Data!G1:G3)", "SUBTOTAL(2,Data!G1:G3)", "SUBTOTAL(12,Data!A1:A3)"],
  "ISREF(Data!A1:INDEX(Data!A1:A9,2))",
];

/** The formulas stand below each other in column A of the worksheet Formulas. */
export function formulaWorkbook(texts: readonly string[], date1904 = false): WorkbookModel {
  const typed = Object.fromEntries(texts.map((text, row) => [`A${row + 1}`, `=${text}`]));
  const namedRanges = [
    { name: "Total", sheet: "Data", ref: "B10" },
    { name: "Prices", sheet: "Data", ref: "A1:A10" },
  ];
  const sheets = { Data: data, Formulas: typed, Table: table };
  const model = smallWorkbook(sheets, { namedRanges, date1904 });
  model.sheets[2]!.tables = [{ name: "Sales", ref: "A1:D4" }];
  return model;
}
