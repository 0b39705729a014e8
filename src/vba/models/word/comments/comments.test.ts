import { expect, test } from "vitest";
import type { RichDocument } from "../../../../documents/model/rich-document";
import { validateRichDocument } from "../../../../documents/model/validate";
import { frozen } from "../../../../workbook/testing/frozen";
import { outcome } from "../../../testing/macro-outcome";
import { runMacro } from "../../../testing/run-macro";
import { plainDocument } from "../testing/plain-document";

const model = frozen<RichDocument>({
  ...plainDocument("one two three"),
  review: { author: "Night Shift" },
});
/** On "three" with a reply, and on "one". */
const commented = `Set Doc = ActiveDocument
Set third = Doc.Comments.Add(Doc.Range(8, 14), "3" & vbLf & "b")
Set reply = third.Replies.Add(third.Range, "re")
Set first = Doc.Comments.Add(Doc.Range(0, 3), "hello")
`;

test.each([
  ["Doc.Comments.Count & Doc.Comments(1).Range & Doc.Comments(3).Range", "3hellore"],
  ["(Doc.Comments(2) Is third) & third.Index & reply.Ancestor.Index", "True22"],
  ["Doc.Range(0, 7).Comments.Count & Doc.Range(3, 3).Comments.Count", "11"],
  ["third.Scope & reply.Scope & third.Initial & first.Author", "threethreeNSNight Shift"],
  ['(third.Range = "3" & vbCr & "b") & first.Range.Start & first.Range.End', "True1015"],
  ["reply.Range.Font.Size & reply.Range.StoryType", "124"],
  ["Doc.Comments(4)", "5941: The requested member of the collection does not exist."],
  [
    "Doc.Comments.Add(Doc.Range(0, 0))",
    "ends: Collapsed comments and comment anchors ending on paragraph marks are not implemented yet.",
  ],
  ["Doc.Comments.Add(1)", "13: Type mismatch"],
  ["Doc.Comments.Foo", "ends: Word Comments.foo is not implemented yet."],
  ["third.Range.Foo", "ends: Word comment Range.foo is not implemented yet."],
  ["third.Range.Font.Foo", "ends: Word comment Font.foo is not implemented yet."],
])("%s is %s", (expression, expected) => {
  expect(outcome(`${commented}MsgBox ${expression}`, { model })).toBe(expected);
});

test.each([
  ["reply.Done = True\nMsgBox third.Done & first.Done", "TrueFalse"],
  ['n = third.Index\nthird.Author = "Ada"\nMsgBox n & third.Index & reply.Index', "223"],
  [
    "third.Delete",
    "6355: You can't delete this comment without also deleting its replies. Use DeleteRecursively to delete them all.",
  ],
  ["third.DeleteRecursively\nMsgBox Doc.Comments.Count & IsEmpty(third.Author)", "1True"],
  ['first.Delete\nfirst.Author = "x"', "91: Object variable or With block variable not set"],
  ['first.Initial = "ABCDEFGHIJ"\nMsgBox first.Initial', "ABCDEFGHI"],
  ['first.Author = "  "', "5: Invalid procedure call or argument"],
  ["first.Range.Font.Color = 255\nMsgBox first.Range.Font.Color", "255"],
  ["first.Range.Bold = 2", "5: Invalid procedure call or argument"],
  ["first.Index = 2", "ends: Word wordComment.index cannot be assigned in Tamwick yet."],
  [
    'Doc.Range(0, 1).Text = ""',
    "ends: Macro editing ranges with review annotations is not supported yet.",
  ],
])("%s: %s", (statements, expected) => {
  expect(outcome(commented + statements, { model })).toBe(expected);
});

test("comments of macros are valid, and deleting them leaves the text as it was", () => {
  const run = (statements: string) =>
    validateRichDocument(
      runMacro(`Sub Main()\n${commented}${statements}\nEnd Sub`, { model }).model,
    );
  const { review, doc } = run('first.Range.Bold = True\nfirst.Range.Text = "new" & vbCr & "2"');
  const [third, reply, first] = review!.comments!;
  expect(third).toMatchObject({ text: "3\nb", author: "Night Shift", initials: "NS" });
  expect(reply).toMatchObject({ parentId: third!.id });
  expect(first!.text).toBe("new\n2");
  expect(first!.body!.content[1]).toMatchObject({ content: [{ marks: [{ type: "bold" }] }] });
  expect(doc.content![0]!.content).toHaveLength(3);
  const without = run('third.DeleteRecursively\nfirst.Delete\nDoc.Range(0, 3).Text = "1"');
  expect(without.doc).toEqual(plainDocument("1 two three").doc);
  expect(without.review!.comments).toEqual([]);
});
