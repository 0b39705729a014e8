import { expect, test } from "vitest";
import type { RichDocument } from "../../../../documents/model/rich-document";
import { outcome } from "../../../testing/macro-outcome";
import { runMacro } from "../../../testing/run-macro";
import { plainDocument, plainTexts } from "../testing/plain-document";

const model = plainDocument("one two one");
const next = 'ok = Selection.Find.Execute(FindText:="one")\nt = t & ok & Selection.Start & " "\n';

test.each([
  ["", "True0 True8 False8 False8 False8 "],
  ["Selection.Find.Wrap = wdFindContinue\n", "True0 True8 True0 True8 False8 "], // round once
])("the Selection finds hit after hit: %j", (start, expected) => {
  expect(outcome(`${start}${next.repeat(5)}MsgBox t`, { model })).toBe(expected);
});

test.each([
  ['r.Find.Execute("one")', "True 0-3"],
  ['r.Find.Execute("one") And r.Find.Execute("one")', "True 8-11"], // from an exact hit on
  ['r.Find.Execute("TWO")', "True 4-7"],
  ['r.Find.Execute("TWO", True)', "False 0-7"],
  ['r.Find.Execute("one", Forward:=False)', "True 0-3"],
  ['r.Find.Execute("o", MatchWholeWord:=True)', "False 0-7"],
  ['r.Find.Execute("o.")', "False 0-7"],
  ["r.Find.Found", "False 0-7"],
])("%s: %s", (expression, expected) => {
  const source = `Set r = ActiveDocument.Range(0, 7)\nf = ${expression}\nMsgBox f & " " & r.Start & "-" & r.End`;
  expect(outcome(source, { model })).toBe(expected);
});

test.each([
  [1, "ends: Word Find wrapping for replacements is not implemented yet."],
  [2, "ends: Word Find prompting with wdFindAsk is not implemented yet."],
  [3, "5: Invalid procedure call or argument"],
])("replacing with Wrap:=%s: %s", (wrap, expected) => {
  const source = `ActiveDocument.Content.Find.Execute "one", ReplaceWith:="1", Replace:=2, Wrap:=${wrap}`;
  expect(outcome(source, { model })).toBe(expected);
});

function replaced(statements: string): [string[], number] {
  const source = `Sub Main()\nSet Doc = ActiveDocument\n${statements}\nEnd Sub`;
  const { model: result, changed } = runMacro(source, { model });
  return [plainTexts(result as RichDocument), changed];
}

test.each([
  ['Doc.Content.Find.Execute "one", ReplaceWith:="1", Replace:=wdReplaceAll', "1 two 1", 2],
  [
    'Doc.Content.Find.Execute "one", ReplaceWith:="1", Replace:=wdReplaceOne, Forward:=False',
    "one two 1",
    1,
  ],
  ['Selection.Find.Execute "one", ReplaceWith:="1", Replace:=wdReplaceAll', "one two one", 0],
  [
    'With Doc.Range(3, 11).Find\n.Text = "one"\n.Replacement.Text = "1"\n.Execute Replace:=2\n.Execute\nEnd With',
    "one two 1",
    1,
  ],
  ['Doc.Content.Find.Execute "o", ReplaceWith:="", Replace:=2', "ne tw ne", 3],
  // Every character stands for itself.
  [
    'Doc.Content.Find.Execute "two", ReplaceWith:="x^2", Replace:=2\nDoc.Content.Find.Execute "^2", ReplaceWith:="^p", Replace:=2',
    "one x^p one",
    2,
  ],
  [
    'Set r = Doc.Content\nr.Find.Text = "one"\nWhile r.Find.Execute\nr.InsertAfter "!"\nr.Collapse 0\nWend',
    "one! two one!",
    2,
  ],
])("%s", (statements, expected, changed) => {
  expect(replaced(statements)).toEqual([[expected], changed]);
});

test("an ordinary replacement fits into the budget of a long document", () => {
  const long = plainDocument(
    ...Array.from({ length: 2_000 }, (_, at) => (at % 4 ? "text" : "one two")),
  );
  const source =
    'Sub Main()\nActiveDocument.Content.Find.Execute "two", ReplaceWith:="2", Replace:=wdReplaceAll\nEnd Sub';
  const { changed, steps } = runMacro(source, { model: long });
  expect(changed).toBe(500);
  expect(steps).toBeLessThan(10_000);
});
