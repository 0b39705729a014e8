import { expect, test } from "vitest";
import { createWorksheetEngine } from "../../calculation/worksheet-engine";
import { enterCellText } from "../edits/cells/cell-input";
import { formatRange } from "../edits/cells/format-range";
import { formatCellValue } from "../formats/format-cell-value";
import { blankWorkbook, type CellValue, type WorkbookModel } from "../model/workbook-model";
import { ResultFormats } from "./result-formats";

const typed = (cells: Record<string, string>, model = blankWorkbook()): WorkbookModel =>
  Object.entries(cells).reduce(
    (model, [address, text]) => enterCellText(model, 0, address, text),
    model,
  );

function shown(model: WorkbookModel, address: string): string {
  const sheet = model.sheets[0]!;
  const { formula, value = "" } = sheet.cells[address]!;
  const result = formula
    ? (createWorksheetEngine(model, sheet.name).evaluate(formula, address) as CellValue)
    : value;
  return formatCellValue(result, new ResultFormats(model).formatOf(sheet, address, result));
}

const cells = {
  ...{ A1: "12/1/2026", A2: "12/31/2026", B1: "8:00", B2: "16:30", B3: "20:00" },
  ...{
    C1: "$5",
    C2: "$2.50",
    C3: "1,250",
    D1: "15%",
    D2: "3",
    D3: "4.5%",
    D4: "5.25%",
    E1: "12/31/2026 18:00",
    G1: "3",
    G2: "4",
    H1: "8:00 AM",
    H2: "0:12:45",
  },
};

test.each([
  ["=A1+30", "12/31/2026"],
  ["=A2-A1", "30"],
  ["=A2-1", "12/30/2026"],
  ["=A1+B2", "12/1/2026 16:30"],
  ["=B2+A1", "12/1/2026 16:30"],
  ["=MAX(A1:A2)", "12/31/2026"],
  ["=B2-B1", "8:30"],
  ["=SUM(B1:B3)", "44:30"],
  ["=(B2-B1)*24", "8.5"],
  ["=(B2-B1)*24*C1", "$42.50"],
  ["=C1*D2", "$15"],
  ["=C1*D1", "$0.75"],
  ["=C1+C2", "$7.50"], // $8 would be wrong
  ["=C3*D1", "187.50"],
  ["=SUM(D1,D1)", "30%"],
  ["=SUM(D3:D4)", "9.75%"], // 9.8% is another rate
  ["=PMT(D1/12,12,-C1)", "$0.45"],
  ["=COUNT(A1:A2)", "2"],
  ["=SUBTOTAL(8,A1:A2)", "15"], // days between them
  ["=SUMIF(D1:D2,15%,G1:G2)", "3"],
  ["=SUMIF(D1:D2,15%)", "15%"],
  ["=VLOOKUP(A2,A1:C2,2,TRUE)", "16:30"],
  ["=INDEX(A1:C2,1,3)", "$5"],
  ["=IF(C1>3,A1,A2)", "12/1/2026"],
  ["=IF(C1>3,D2,A2)", "3"], // no day of the year 1900
  ["=IF(C1>5,D2,A2)", "12/31/2026"],
  ["=IF(C1>3,D2*2,A2)", "6"],
  ["=IF(C1>3,A1+30,D2)", "12/31/2026"],
  ["=C1+D1", "5.15"], // neither dollars nor a share
  ["=SWITCH(D2,3,A1,4,C1)", "12/1/2026"],
  ["=SWITCH(D2,5,A1,C1)", "$5"],
  ["=IFS(D2>3,A1,D2=3,C1)", "$5"],
  ["=IFERROR(C1/0,D1)", "15%"],
  ["=IFERROR(A1,C1/0)", "12/1/2026"],
  ["=INDEX(D1:D2,MATCH(3,D1:D2,0))", "3"],
  ["=VLOOKUP(A2,A1:D2,4,FALSE)", "3"],
  ["=HLOOKUP(D1,A1:D2,2,FALSE)", "3"],
  ["=XLOOKUP(A1,A1:A2,D1:D2)", "15%"],
  ["=B1-B2", "-8:30"],
  ["=H1+1/48", "8:30 AM"],
  ["=B1-H2", "7:47:15"],
  ["=1-B1", "16:00"],
  ["=DATE(2026,12,31)", "12/31/2026"],
])("%s shows %s", (formula, text) => {
  expect(shown(typed({ ...cells, F1: formula }), "F1")).toBe(text);
});

test.each([
  ["IF(D2=1,C2*2,", "C1*2", ")"],
  ["MOD(", "C1", ",9)"],
])("a formula with fifty levels of %s is shown at once", (start, innermost, end) => {
  const formula = "=" + start.repeat(50) + innermost + end.repeat(50);
  expect(shown(typed({ ...cells, F1: formula }), "F1")).toMatch(/^\$/);
});

test("a formula goes on to show its result like its cells when those change", () => {
  const early = typed({ B1: "=A1+30", C1: "=B1+1" });
  const dated = typed({ A1: "12/1/2026" }, early);
  expect(shown(dated, "C1")).toBe("1/1/2027");
  expect(shown(typed({ A1: "5" }, dated), "C1")).toBe("36");
});

test("what is calculated with a value from a list of many kinds looks like that value", () => {
  const found = typed({ ...cells, F1: "=VLOOKUP(15%,D1:E2,1,FALSE)", F2: "=INDEX(A1:D1,1)" });
  const read = typed({ F3: "=F2+30", F4: "=F2", F5: "=F1*C1" }, found);
  expect(["F3", "F4", "F5"].map((address) => shown(read, address))).toEqual([
    ...["12/31/2026", "12/1/2026", "$0.75"],
  ]);
});

test("an amount times TRUE is an amount, also where a file has a format for TRUE", () => {
  const paid = formatRange(
    typed({ C1: "$5", D1: "TRUE", F1: "=D1*C1" }),
    0,
    "D1",
    {
      numberFormat: "custom",
      formatCode: '"TRUE";"TRUE";"FALSE"',
    },
    () => "",
  );
  expect(shown(paid, "F1")).toBe("$5");
});

test("a total of times of day shows all hours", () => {
  const times = formatRange(
    typed({ ...cells, F1: "=SUM(B1:B3)" }),
    0,
    "B1:B3",
    {
      numberFormat: "time",
    },
    () => "",
  );
  expect(shown(times, "F1")).toBe("44:30:00");
});

test("who was faster by less than half a second has a time below zero", () => {
  const laps = typed({ A1: `${62.35 / 86_400}`, A2: `${62.75 / 86_400}`, F1: "=A1-A2" });
  const minutes = { numberFormat: "custom", formatCode: "mm:ss.00" } as const;
  expect(
    shown(
      formatRange(laps, 0, "A1:A2", minutes, () => ""),
      "F1",
    ),
  ).toBe("-00:00.40");
});

test("a language with an H in its name doesn't make hours of the days between two dates", () => {
  const dates = formatRange(
    typed({ ...cells, F1: "=A2-A1" }),
    0,
    "A1:A2",
    {
      numberFormat: "custom",
      formatCode: "[$-de-CH]d. mmm yyyy",
    },
    () => "",
  );
  expect(shown(dates, "F1")).toBe("30");
});

test("the format that was chosen for a formula stays, also General", () => {
  const model = typed({ ...cells, F1: "=A1+30" });
  const chosen = formatRange(model, 0, "F1", { numberFormat: "general" }, () => "");
  expect(shown(chosen, "F1")).toBe("46387");
  expect(
    shown(
      formatRange(model, 0, "F1", { numberFormat: "number" }, () => ""),
      "F1",
    ),
  ).toBe("46387.00");
});

test("in a workbook of another program, only formulas that are typed here show like their cells", () => {
  const total = { B1: { formula: "=SUM(A1:A2)", value: "0", type: "number" as const } };
  const sheet = { ...blankWorkbook().sheets[0]!, cells: total };
  const theirs: WorkbookModel = { kind: "workbook", sheets: [sheet], plainResults: true };
  const priced = typed({ A1: "$1,250.50", B2: "=A1*2", B3: "=B1" }, theirs);
  expect(["B1", "B2", "B3"].map((address) => shown(priced, address))).toEqual([
    "1250.5",
    "$2,501.00",
    "1250.5",
  ]);
  expect(shown(typed({ B1: "=SUM(A1:A2)" }, priced), "B1")).toBe("$1,250.50");
  expect(typed({ B2: "" }, priced).sheets[0]!.cells).not.toHaveProperty("B2");
});

test("thousands of formulas in a row have the format of the first, and a circle has none", () => {
  const model = typed({ A1: "12/1/2026", C1: "=C2", C2: "=C1" });
  const rows = Array.from({ length: 20_000 }, (_, row) => [
    `A${row + 2}`,
    { formula: `=A${row + 1}+1` },
  ]);
  const sheet = model.sheets[0]!;
  const long = { ...sheet, cells: { ...sheet.cells, ...Object.fromEntries(rows) } };
  const formats = new ResultFormats({ ...model, sheets: [long] });
  expect(formats.formatOf(long, "A20001", 5)).toEqual(formats.formatOf(long, "A1", 5));
  expect(formats.formatOf(long, "C1", 5)).toBeUndefined();
});
