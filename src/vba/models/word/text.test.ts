import { expect, test } from "vitest";
import type { RichDocument } from "../../../documents/model/rich-document";
import { validateRichDocument } from "../../../documents/model/validate";
import { frozen } from "../../../workbook/testing/frozen";
import { createVbaSession } from "../../runtime/session";
import { outcome } from "../../testing/macro-outcome";
import { runMacro } from "../../testing/run-macro";
import { plainDocument, plainTexts } from "./testing/plain-document";

/** The document after the statements, in which `Doc` stands for ActiveDocument. */
function edited(statements: string, model: RichDocument, context = {}): RichDocument {
  const source = `Sub Main()\nSet Doc = ActiveDocument\n${statements}\nEnd Sub`;
  return validateRichDocument(runMacro(source, { model, context }).model);
}

const three = plainDocument("#One two", "three\nfour", "five");

test.each([
  ['Doc.Content.Text = "a" & Chr(11) & "b"', ["#a\nb"]],
  ['Doc.Content.Text = "One" & vbCrLf & "Two"', ["#One", "#Two"]],
  ['Doc.Content.Text = "A" & vbCr & vbCr & "B"', ["#A", "#", "#B"]],
  ['Doc.Range(0, 3).Text = "1"', ["#1 two", "three\nfour", "five"]],
  ['Doc.Range(4, 13).Text = "X"', ["#One X\nfour", "five"]], // joined text stays in the first
  ['Doc.Range(4, 4).Text = "X" & vbCr', ["#One X", "#two", "three\nfour", "five"]],
  ["Doc.Paragraphs(1).Range.Delete", ["three\nfour", "five"]], // and no heading
  ['Doc.Paragraphs(3).Range.Text = ""', ["#One two", "three\nfour", ""]],
  ['Doc.Content.InsertAfter "Z"', ["#One two", "three\nfour", "fiveZ"]],
  ["Doc.Content.InsertParagraphAfter", ["#One two", "three\nfour", "five", ""]],
  ["Doc.Paragraphs(2).Range.InsertParagraphBefore", ["#One two", "", "three\nfour", "five"]],
  ['Selection.EndKey wdStory\nSelection.TypeText "!"', ["#One two", "three\nfour", "five!"]],
  // Dates are none of their numbers in a letter.
  ["Doc.Content.InsertAfter #1/5/2027#", ["#One two", "three\nfour", "five1/5/2027"]],
  [
    'Selection.TypeText Text:=#1/5/2027#\nDoc.Content.Find.Execute "four", ReplaceWith:=#6:30:00 PM#, Replace:=1',
    ["#1/5/2027One two", "three\n6:30:00 PM", "five"],
  ],
  ["Doc.Range(4, 7).Select\nSelection.TypeParagraph", ["#One ", "#", "three\nfour", "five"]],
  [
    'For Each p In Doc.Paragraphs\np.Range.InsertBefore "-"\nNext',
    ["#-One two", "-three\nfour", "-five"],
  ],
])("%s", (statements, expected) => {
  expect(plainTexts(edited(statements, three))).toEqual(expected);
});

test("an edit leaves everything else as it is, down to the marks of breaks", () => {
  const bold = [{ type: "bold" as const }];
  const model = frozen<RichDocument>({
    kind: "document",
    doc: {
      type: "doc",
      content: [
        {
          type: "paragraph",
          content: [
            { type: "text", text: "one\rmore", marks: bold },
            { type: "hardBreak", marks: bold },
            { type: "text", text: "two" },
          ],
        },
        { type: "paragraph", content: [{ type: "text", text: "three" }] },
      ],
    },
  });
  const [first, second] = model.doc.content!;
  const { content } = edited('Doc.Paragraphs(2).Range.Words(1).Text = "3"', model).doc;
  expect(content).toEqual([first, { type: "paragraph", content: [{ type: "text", text: "3" }] }]);
  expect(content![0]).toBe(first);
  const typed = edited('Doc.Range(0, 0).Text = "X"', model).doc.content!;
  expect(typed[0]!.content).toEqual([
    { type: "text", text: "Xone\rmore", marks: bold },
    ...first!.content!.slice(1),
  ]);
  expect(typed[1]).toBe(second);
});

const calibri = { type: "textStyle" as const, attrs: { fontFamily: "Calibri" } };
const link = { type: "link" as const, attrs: { href: "https://example.org/" } };
const linked = frozen<RichDocument>({
  kind: "document",
  doc: {
    type: "doc",
    content: [
      {
        type: "paragraph",
        content: [
          { type: "text", text: "See ", marks: [calibri] },
          { type: "text", text: "home", marks: [calibri, link] },
        ],
      },
    ],
  },
});

test.each([
  // what of the text is a link afterwards; all of it has the font
  ['Doc.Content.InsertAfter " now"', "See [home] now"],
  ['Doc.Content.InsertAfter vbCr & "Next"', "See [home]|Next"],
  ['Doc.Content.InsertParagraphAfter\nDoc.Content.InsertAfter "Next"', "See [home]|Next"],
  ['Doc.Content.InsertAfter vbVerticalTab & "Next"', "See [home]/Next"],
  ['Doc.Range(4, 4).InsertBefore "my "', "See [my home]"],
  ['Doc.Range(6, 6).InsertBefore "l"', "See [holme]"],
  ['Doc.Range(4, 8).Text = "us"', "See [us]"],
  ['Doc.Content.Text = "New"', "New"],
  ['Doc.Range(5, 7).Text = "a" & vbCr & "new" & vbCr & "b"', "See [ha]|[new]|[be]"],
])(
  "what comes in looks like the text there, and behind a paragraph's text it joins no link: %s",
  (statements, expected) => {
    const texts = edited(statements, linked).doc.content!.map(({ content = [] }) =>
      content
        .map((node) => {
          if (node.type !== "text") return "/";
          expect(node.marks).toContainEqual(calibri);
          return node.marks!.some(({ type }) => type === "link") ? `[${node.text}]` : node.text;
        })
        .join(""),
    );
    expect(texts.join("|")).toBe(expected);
  },
);

const show = "\nMsgBox r.Start & r.End & s.Start & s.End";

test.each([
  ['Doc.Range(1, 1).InsertBefore "X"', "0213"], // the range that ends there grows
  ["Doc.Range(0, 2).Delete", "0000"],
  ['Doc.Range(0, 1).Text = "long"', "0445"],
  ["r.SetRange 3, 2", "2312"],
  ["r.SetRange 3, 3", "2212"], // never behind the last paragraph
  ["r.End = 0", "0012"],
  ["r.Start = 2", "2212"],
  ["r.InsertParagraphAfter", "0213"],
  ['r.InsertAfter "XY"', "0314"],
  ['r.Collapse 0\nr.InsertAfter "X"', "1213"],
])("ranges after %s: %s", (statements, expected) => {
  const start = `Set Doc = ActiveDocument\nSet r = Doc.Range(0, 1)\nSet s = Doc.Range(1, 2)\n`;
  expect(outcome(start + statements + show, { model: plainDocument("ab") })).toBe(expected);
});

test("a paragraph doesn't grow over what is inserted behind it", () => {
  const statements = `Set p = ActiveDocument.Paragraphs(1)
ActiveDocument.Paragraphs(2).Range.InsertBefore "X"
MsgBox p.Range.Text & ActiveDocument.Paragraphs(2).Range.Text`;
  expect(outcome(statements, { model: plainDocument("a", "b") })).toBe("a\rXb\r");
});

const reviewed = frozen<RichDocument>({ ...three, review: { enabled: true } });
const withTable = frozen<RichDocument>({
  kind: "document",
  doc: { type: "doc", content: [{ type: "horizontalRule" }, { type: "paragraph" }] },
});

test.each<[string, RichDocument, string]>([
  [
    "Doc.Range(6, 6)",
    plainDocument("Hello"),
    "4608: Word range start is after the final paragraph.",
  ],
  [
    "Doc.Range(0, 7)",
    plainDocument("Hello"),
    "4608: Word range position is outside this document.",
  ],
  ["Doc.Range(0.5, 1)", three, "13: Type mismatch"],
  [
    "Doc.Content.Start = 1",
    three,
    "ends: Assigning positions on this Word object is not implemented; use a Range or Selection.",
  ],
  [
    'Doc.Range(1, 2).Text = ""',
    plainDocument("😀"),
    "5: This Word edit would split a Unicode surrogate pair and cannot be saved safely. No changes were applied.",
  ],
  [
    'Doc.Content.Text = String(100000, "x") & "x"',
    three,
    "ends: VBA text exceeds 100,000 characters.",
  ],
  [
    "Doc.Content.Text = 1",
    reviewed,
    "ends: Macro editing with tracked changes is not supported yet.",
  ],
  [
    "MsgBox Doc.Content.Text",
    withTable,
    "ends: Word character ranges across structural content are not implemented yet.",
  ],
  ["MsgBox Selection.Start", withTable, "0"],
  [
    "MsgBox Selection.Constructor",
    three,
    "ends: Word wordSelection.constructor is not implemented.",
  ],
  [
    "MsgBox Doc.Paragraphs(4).Range",
    three,
    "5941: The requested paragraph is not in this collection.",
  ],
  ["MsgBox Doc.Paragraphs(1).Parent", three, "ends: paragraph.parent is not implemented."],
  [
    "MsgBox TypeName(Doc.Content) & TypeName(Selection) & Doc.Creator",
    three,
    "RangeSelection1297307460",
  ],
  ["MsgBox (Selection.Document Is Doc) & (Doc.Range Is Doc.Range)", three, "TrueFalse"],
])("%s", (statements, model, expected) => {
  expect(outcome(`Set Doc = ActiveDocument\n${statements}`, { model })).toBe(expected);
});

test("text up to the limit comes in, and the last paragraph keeps its end", () => {
  const model = edited('Doc.Content.Text = String(100000, "x")', three);
  expect(plainTexts(model)).toEqual([`#${"x".repeat(100_000)}`]);
});

test("text that comes in at the cursor isn't selected", () => {
  const context = { wordSelection: { start: 0, end: 0 } };
  const source = `Sub Main()\nActiveDocument.Content.InsertBefore "New "\nEnd Sub`;
  const { wordSelection } = runMacro(source, { model: three, context });
  expect(wordSelection).toEqual({ start: 0, end: 0 });
});

test("what a macro keeps follows the text in the next run, too", () => {
  const source = `Dim kept
Sub Keep()
  Set kept = ActiveDocument.Range(0, 3).Font
  Selection.EndKey wdStory
End Sub
Sub Use()
  ActiveDocument.Range(0, 0).InsertBefore "X"
  kept.Bold = True
  MsgBox Selection.Start
End Sub
Sub Hello()
  MsgBox "Hello"
End Sub`;
  const session = createVbaSession({ modules: [{ name: "M", type: "standard", source }] });
  session.run("M.Keep", three);
  const { model, messages } = session.run("M.Use", three);
  expect(messages[0]!.text).toBe("24");
  expect((model as RichDocument).doc.content![0]!.content![0]!.text).toBe("XOne");
  // The Selection is no longer to be found there, and nobody asks for it.
  const other = createVbaSession({ modules: [{ name: "M", type: "standard", source }] });
  other.run("M.Hello", three, { context: { wordSelection: { start: 4, end: 5 } } });
  expect(other.run("M.Hello", withTable).messages[0]!.text).toBe("Hello");
});
