import { expect, test } from "vitest";
import type { Mark, RichDocument } from "../../../../documents/model/rich-document";
import { validateRichDocument } from "../../../../documents/model/validate";
import { frozen } from "../../../../workbook/testing/frozen";
import { outcome } from "../../../testing/macro-outcome";
import { runMacro } from "../../../testing/run-macro";
import { plainDocument } from "../testing/plain-document";

const text = (part: string, ...marks: Mark[]) =>
  ({ type: "text", text: part, ...(marks.length && { marks }) }) as const;
const bold = { type: "bold" } as const;
const style = (attrs: object) => ({ type: "textStyle", attrs }) as Mark;

const model = frozen<RichDocument>({
  kind: "document",
  doc: {
    type: "doc",
    content: [
      { type: "paragraph", content: [text("B", bold), text("ig", style({ fontSize: "16px" }))] },
      { type: "paragraph", attrs: { lineRule: "single" }, content: [text("two")] },
    ],
  },
  layout: { defaultFont: "Georgia" },
});

test.each([
  ["Doc.Range(0, 2).Font.Bold", "9999999"],
  ["Doc.Range(0, 0).Font.Bold", "-1"],
  ["Doc.Range(2, 3).Font.Size", "12"], // of 16 pixels
  ["Doc.Range(0, 1).Font.Name & Doc.Range(0, 1).Font.Color", "Georgia-16777216"],
  ['Doc.Paragraphs(1).LineSpacingRule & " " & Doc.Paragraphs(1).LineSpacing', "5 13.8"],
  ["Doc.Paragraphs.LineSpacingRule", "9999999"],
  ["Doc.Paragraphs(1).SpaceAfter & Doc.Paragraphs(1).WidowControl", "6-1"],
])("%s is %s", (expression, expected) => {
  expect(outcome(`Set Doc = ActiveDocument\nMsgBox ${expression}`, { model })).toBe(expected);
});

test.each([
  ["Font.Size = 5", "5: Invalid procedure call or argument"],
  ["Font.Underline = 2", "13: Type mismatch"],
  ["Font.Name = 3", "5: Invalid procedure call or argument"],
  ["Font.Shadow = True", "ends: Word Font.shadow is not implemented."],
  [
    "ParagraphFormat.LineSpacing = 14",
    "5: Set LineSpacingRule to AtLeast, Exactly or Multiple before setting LineSpacing.",
  ],
  ["ParagraphFormat.Alignment = 4", "5: Invalid procedure call or argument"],
  ["ParagraphFormat.Space1 2", "450: Wrong number of arguments"],
])("%s: %s", (statement, expected) => {
  expect(outcome(`ActiveDocument.Content.${statement}`, { model })).toBe(expected);
});

function edited(statements: string): RichDocument["doc"]["content"] {
  const source = `Sub Main()\nSet Doc = ActiveDocument\n${statements}\nEnd Sub`;
  return validateRichDocument(runMacro(source, { model }).model).doc.content;
}

const colored = style({ color: "#ff0000", colorAutomatic: false });

test.each<[string, object]>([
  [
    "Doc.Range(0, 2).Font.Bold = True",
    {
      content: [
        text("B", bold),
        text("i", style({ fontSize: "16px" }), bold),
        text("g", style({ fontSize: "16px" })),
      ],
    },
  ],
  ["Doc.Range(0, 1).Bold = 0", { content: [text("B"), text("ig", style({ fontSize: "16px" }))] }],
  [
    "Doc.Range(1, 3).Font.Size = 12 * 1.1",
    { content: [text("B", bold), text("ig", style({ fontSize: "13.2pt" }))] },
  ],
  [
    "Dim s As Single\ns = 13.2\nDoc.Range(1, 3).Font.Size = s",
    { content: [text("B", bold), text("ig", style({ fontSize: "13.2pt" }))] },
  ],
  [
    "Doc.Range(0, 1).Font.Color = 255",
    { content: [text("B", bold, colored), text("ig", style({ fontSize: "16px" }))] },
  ],
  // At the end of a paragraph, text goes on as it is there.
  [
    'Doc.Range(3, 3).InsertAfter "!"',
    { content: [text("B", bold), text("ig!", style({ fontSize: "16px" }))] },
  ],
  ["Doc.Paragraphs(1).Alignment = 1", { attrs: { textAlign: "center" } }],
  ["Doc.Paragraphs(1).LineSpacing = 24", { attrs: { lineHeight: 2, lineRule: "multiple" } }],
  ["Doc.Paragraphs(1).Format.Space15", { attrs: { lineHeight: 1.5, lineRule: "oneAndHalf" } }],
])("%s", (statements, expected) => {
  const [first, second] = edited(statements)!;
  expect(first).toMatchObject(expected);
  expect(second).toBe(model.doc.content![1]);
});

test("a macro chooses how text will look that is typed next", () => {
  const source = `Sub Main()
Selection.Font.Bold = True
ActiveDocument.Range(0, 3).Select
End Sub`;
  const { changed, wordSelection } = runMacro(source, { model: plainDocument("text") });
  expect({ changed, wordSelection }).toEqual({
    changed: 0,
    wordSelection: { start: 0, end: 3, typingMarks: [{ type: "bold" }] },
  });
  const typed = edited('Selection.Font.Italic = True\nSelection.TypeText "x"')!;
  expect(typed[0]!.content![0]).toEqual(text("x", bold, { type: "italic" }));
});
