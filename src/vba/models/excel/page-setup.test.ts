/*
 * Runs statements inside a With block on the page setup of an otherwise empty sheet, and looks for
 * the expected text in the messages or the error. The cases cover defaults, what is read back
 * after a write, and refusals.
 */
import { expect, test } from "vitest";
import type { WorkbookModel } from "../../../workbook/model/workbook-model";
import { frozen } from "../../../workbook/testing/frozen";
import { outcome } from "../../testing/macro-outcome";

/**
 * The sheet has no print settings, so the first reads show the defaults.
 */
const model = frozen<WorkbookModel>({ kind: "workbook", sheets: [{ name: "One", cells: {} }] });

// Joined answers need reading apart: "False1False39.6" is zoom, pages wide, pages tall and top
// margin, and "92" is paper 9 with orientation 2. The page count of 3 survives a zoom of 75, since
// both are kept side by side.
test.each([
  ["MsgBox .Zoom & .FitToPagesWide & .FitToPagesTall & .TopMargin", "False1False39.6"],
  ["MsgBox .PrintArea & .CenterFooter & .PaperSize & .Order", "&P / &N11"],
  [".Zoom = 75\nMsgBox .Zoom", "75"],
  [".FitToPagesTall = 3\n.Zoom = 75\n.Zoom = False\nMsgBox .FitToPagesTall & .Zoom", "3False"],
  [".Zoom = True", "1004: Zoom must be False or 10–400 percent."],
  [".FitToPagesWide = 101", "1004: Fit dimensions must be False or 0–100 pages."],
  [".LeftMargin = 36\nMsgBox .LeftMargin", "36"],
  [".LeftMargin = 10", "5: Choose valid paper, margins and header/footer text."],
  [".PaperSize = xlPaperA4\n.Orientation = xlLandscape\nMsgBox .PaperSize & .Orientation", "92"],
  [".PaperSize = 7", "ends: This PageSetup paper size is not implemented."],
  ['.PrintArea = "$a$1:$c$10"\nMsgBox .PrintArea', "$A$1:$C$10"],
  ['.PrintArea = "C10:A1"', "1004: Choose a range from its top-left to bottom-right cell."],
  ['.PrintTitleRows = "3"\nMsgBox .PrintTitleRows', "$3:$3"],
  ['.PrintTitleColumns = "$a:b"\nMsgBox .PrintTitleColumns', "$A:$B"],
  ['.CenterFooter = "Page &P / &N"\nMsgBox .CenterFooter', "Page &P / &N"],
  ['.CenterFooter = "Tom && Jerry"\nMsgBox .CenterFooter', "Tom && Jerry"],
  ['.CenterHeader = "&P / &N"', "ends: This VBA header/footer formatting code is not implemented."],
  [".PrintGridlines = 1", "13: Type mismatch"],
  ["MsgBox .LeftHeader", "ends: Excel PageSetup.leftheader is not implemented."],
  ['.LeftHeader = ""', "5: Excel PageSetup.leftheader cannot be assigned yet."],
])("%s: %s", (statements, expected) => {
  const source = `With ActiveSheet.PageSetup\n${statements}\nEnd With`;
  expect(outcome(source, { model })).toContain(expected);
});

// Zoom is not among the unsupported settings, yet the write is refused: one such entry locks the
// sheet's whole page setup.
test("print settings that only the imported file keeps are left alone", () => {
  const [sheet] = model.sheets;
  const imported = { ...model, sheets: [{ ...sheet!, printLayoutUnsupported: ["x"] }] };
  expect(outcome("ActiveSheet.PageSetup.Zoom = 50", { model: imported })).toBe(
    "ends: This imported PageSetup contains unsupported settings; its original layout is preserved.",
  );
});
