import { expect, test } from "vitest";
import type { RichDocument } from "../../../documents/model/rich-document";
import { outcome } from "../../testing/macro-outcome";
import { runMacro } from "../../testing/run-macro";
import { plainDocument } from "./testing/plain-document";

const model = plainDocument("");
const refused = "This page setup exceeds the supported Tamwick layout:";
const nothing = "No unsupported page change was applied.";

test.each([
  [
    'MsgBox .PaperSize & .Orientation & .TopMargin & " " & .PageWidth & " " & .PageHeight',
    "2072 612 792",
  ],
  ["MsgBox .TextColumns.Count & .TextColumns.Spacing & .TextColumns.LineBetween", "1180"],
  [".Orientation = wdOrientLandscape\nMsgBox .PageWidth", "792"],
  ['.PaperSize = wdPaperA4\nMsgBox .PageWidth & " " & .PageHeight', "595.3 841.9"],
  [".LeftMargin = 72.3\nMsgBox .LeftMargin", "72.3"],
  [".TopMargin = 200", `4608: ${refused} Invalid page setup.`],
  [
    ".PaperSize = 1",
    `4605: This Word paper size is not supported by Tamwick yet. Choose a supported standard paper. ${nothing}`,
  ],
  [".TextColumns.Spacing = 200", `4608: ${refused} Choose column spacing from 0 to 2 inches.`],
  [".TextColumns.SetCount 2\nMsgBox .TextColumns.Count", "2"],
  [
    ".TextColumns.SetCount NumColumns:=4",
    `4605: Tamwick currently supports up to three equal-width text columns. ${nothing}`,
  ],
  [".TextColumns.SetCount 46", "5: Invalid procedure call or argument"],
  [".TextColumns.Count = 2", "450: TextColumns.Count is read-only. Use SetCount."],
  [".TextColumns.LineBetween = 2", "5: Invalid procedure call or argument"],
  [
    ".TextColumns.EvenlySpaced = False",
    `4605: Unequal-width text columns are not supported by Tamwick yet. ${nothing}`,
  ],
  ["MsgBox .Gutter", "438: Word wordPageSetup.gutter is not implemented."],
  [".Parent = 1", "438: Word PageSetup.parent cannot be assigned."],
])("%s: %s", (statements, expected) => {
  const source = `With ActiveDocument.PageSetup\n${statements}\nEnd With`;
  expect(outcome(source, { model })).toBe(expected);
});

test("a refused layout leaves the last good one", () => {
  const source = `Sub Main()
On Error Resume Next
With ActiveDocument.PageSetup
.PaperSize = wdPaperStatement
.LeftMargin = 144
.RightMargin = 144
.TextColumns.Spacing = 72
.TextColumns.SetCount 3
End With
MsgBox Err.Description
End Sub`;
  const { model: result, changed, messages } = runMacro(source, { model });
  expect(messages[0]!.text).toBe(
    `${refused} Column spacing leaves no room for text. Choose a smaller gap or a wider page.`,
  );
  expect(changed).toBe(4);
  expect((result as RichDocument).layout).toMatchObject({
    paper: "Statement",
    left: 2,
    columnGap: 1,
  });
});
