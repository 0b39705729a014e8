/*
 * Tests how stored print settings are completed and checked, and how they turn into built-in
 * names. The table walks along the limits: most rows break a single rule and give its sentence,
 * while those with undefined must pass. The last test goes on from settings to the names that
 * files carry.
 */
import { expect, test } from "vitest";
import type { StoredPrintSetup } from "../model/print-setup";
import { worksheetPrintNames } from "./print-names";
import { worksheetPrintSetup } from "./print-setup";

test("fills in what is missing, orders breaks and keeps what it does not know", () => {
  const stored = {
    rowBreaks: [5, 3, 5],
    columnBreaks: ["AA", "B", "C", "B"],
    scaling: { mode: "percent" as const },
    watermark: "draft",
  };
  const setup = worksheetPrintSetup(stored);
  expect(setup).toMatchObject({
    paper: "Letter",
    rowBreaks: [3, 5],
    columnBreaks: ["B", "C", "AA"],
    scaling: { mode: "percent", percent: 100, wide: 1, tall: 0 },
    watermark: "draft",
  });
  // Completing a complete record changes nothing, so settings can go through the function
  // repeatedly.
  expect(worksheetPrintSetup(setup)).toEqual(setup);
});

// A1:AN2500 lies exactly on both limits, with 40 columns and 100,000 cells. AO is column 41, and
// A1:J10001 has 100,010 cells. "C:" passes because an empty end repeats the first column.
test.each<[unknown, string | undefined]>([
  [{ top: 0.25, left: 2, repeatRows: "5", repeatColumns: "A:J", area: "A1:AN2500" }, undefined],
  [{ repeatRows: "1:20", repeatColumns: "C:" }, undefined],
  [null, "Invalid worksheet print settings."],
  [{ top: 0.24 }, "Choose valid paper, margins and header/footer text."],
  [{ paper: "a4" }, "Choose valid paper, margins and header/footer text."],
  [{ footer: "a\tb" }, "Choose valid paper, margins and header/footer text."],
  [{ area: "A1:AO1" }, "Choose a print area up to 40 columns and 100,000 cells."],
  [{ area: "A1:J10001" }, "Choose a print area up to 40 columns and 100,000 cells."],
  [{ repeatRows: "1:21" }, "Repeat up to 20 consecutive title rows, such as 1:2."],
  [{ repeatRows: "0:1" }, "Repeat up to 20 consecutive title rows, such as 1:2."],
  [{ repeatRows: "2:1" }, "Repeat up to 20 consecutive title rows, such as 1:2."],
  [{ repeatRows: "1048576:1048577" }, "Repeat up to 20 consecutive title rows, such as 1:2."],
  [{ repeatColumns: "A:K" }, "Repeat up to 10 consecutive columns."],
  [{ repeatColumns: "a:b" }, "Use worksheet column letters, such as B or AA."],
  [{ repeatColumns: "A:B:C" }, "Repeat consecutive columns, such as A:B."],
  [{ repeatColumns: "XFE" }, "Print columns must be A through XFD."],
  [{ rowBreaks: [1] }, "Use up to 100 page-break rows, starting from row 2."],
  [{ columnBreaks: ["A"] }, "Use up to 100 page-break columns, starting from column B."],
  [{ scaling: { mode: "fit", percent: 50.5 } }, "Print scaling must be 10–400 percent."],
  [{ scaling: { mode: "percent", tall: 101 } }, "Fit to 0–100 pages wide/tall"],
])("%j", (stored, sentence) => {
  // The cast lets rows hold values that the type rules out, such as null or a fractional
  // percentage.
  const complete = () => worksheetPrintSetup(stored as StoredPrintSetup);
  if (sentence) expect(complete).toThrow(sentence);
  else complete();
});

test("areas and titles become names of their worksheet", () => {
  // The first worksheet has no settings and gives no names, yet it still counts, so the second has
  // index 1. The apostrophe in its name must be doubled inside the quotes.
  const sheets = [
    { name: "Plain", cells: {} },
    { name: "Bob's", cells: {}, printSetup: { area: "B2", repeatRows: "1:2", repeatColumns: "A" } },
  ];
  expect(worksheetPrintNames({ sheets })).toEqual([
    { name: "_xlnm.Print_Area", index: 1, value: "'Bob''s'!$B$2:$B$2" },
    { name: "_xlnm.Print_Titles", index: 1, value: "'Bob''s'!$1:$2,'Bob''s'!$A:$A" },
  ]);
});
