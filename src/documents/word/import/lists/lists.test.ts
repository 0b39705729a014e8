import { describe, expect, test } from "vitest";
import type { ParagraphNode, RichDocumentNode } from "../../../model/rich-document";
import { p, phrases, r, readWord, w } from "../testing/read-word";

const level = (format: string, text: string, number: number, start = 1) =>
  `<w:lvl w:ilvl="${number}">${w("start", start)}${w("numFmt", format)}${w("lvlText", text)}</w:lvl>`;
const list = (id: number, levels: string) =>
  `<w:abstractNum w:abstractNumId="${id}">${levels}</w:abstractNum>`;
const instance = (id: number) => `<w:num w:numId="${id}">${w("abstractNumId", id)}</w:num>`;

/** List 1 is numbered, with bullets below; list 2 has two bullets; list 3 begins at its end. */
const numbering =
  list(1, level("decimal", "%1.", 0) + level("bullet", "•", 1)) +
  list(2, level("bullet", "•", 0) + level("bullet", "◦", 1)) +
  list(3, level("decimal", "%1.", 0, 100_000)) +
  [1, 2, 3].map(instance).join("");

const item = (text: string, id: number, level = 0) =>
  p(r(text), `<w:numPr>${w("ilvl", level)}${w("numId", id)}</w:numPr>`);
const table = (...cells: string[]) =>
  `<w:tbl><w:tblGrid>${`<w:gridCol w:w="9"/>`.repeat(cells.length)}</w:tblGrid><w:tr>${cells.map((cell) => `<w:tc>${cell}</w:tc>`).join("")}</w:tr></w:tbl>`;

/** As in "1[a •[b c] d] e": numbered lists by their start. */
function outline(node: RichDocumentNode): string {
  const parts = (node.content ?? []).map(outline).filter((part) => part !== "");
  if (node.type === "text") return node.text;
  if (node.type === "orderedList") return `${node.attrs!.start}[${parts.join(" ")}]`;
  if (node.type === "bulletList") return `•[${parts.join(" ")}]`;
  return parts.join(" ");
}

describe("items", () => {
  test.each([
    [
      "nest by their levels",
      [item("a", 1), item("b", 1, 1), item("c", 1, 1), item("d", 1)],
      "1[a •[b c] d]",
    ],
    [
      "count on after a paragraph",
      [item("a", 1), item("b", 1), p(r("c")), item("d", 1)],
      "1[a b] c 3[d]",
    ],
    ["of two lists stay apart", [item("a", 1), item("b", 2), item("c", 1)], "1[a] •[b] 2[c]"],
    ["may have another bullet on each level", [item("a", 2), item("b", 2, 1)], "•[a •[b]]"],
    ["end with their cell", [table(item("a", 2), item("b", 2)), item("c", 2)], "•[a] •[b] •[c]"],
  ])("%s", (_, body, expected) => {
    const { doc, issues } = readWord(body.join(""), { numbering });
    expect([outline(doc), issues]).toEqual([expected, []]);
  });
});

test("an item that repeats the indents of its list has none of its own", () => {
  const indent = `<w:ind w:left="709" w:hanging="283"/>`;
  const level = `<w:lvl w:ilvl="0">${w("numFmt", "bullet")}${w("lvlText", "•")}<w:pPr>${indent}</w:pPr></w:lvl>`;
  const numbering = `<w:abstractNum w:abstractNumId="1">${level}</w:abstractNum>${instance(1)}`;
  const place = `<w:numPr>${w("numId", 1)}</w:numPr>`;
  const { blocks } = readWord(
    p(r("a"), place + indent) + p(r("b"), place + `<w:ind w:left="709" w:hanging="0"/>`),
    { numbering },
  );
  const items = blocks[0].content as RichDocumentNode[];
  const indents = items.map(({ content }) => (content![0] as ParagraphNode).attrs!.indentLeft);
  expect(indents).toEqual([undefined, 35.45]);
});

test("headings in a list that shows nothing are in none", () => {
  const level = `<w:lvl w:ilvl="0">${w("numFmt", "none")}${w("suff", "nothing")}${w("lvlText", "")}</w:lvl>`;
  const numbering = `<w:abstractNum w:abstractNumId="1">${level}</w:abstractNum>${instance(1)}`;
  const { blocks, issues } = readWord(item("a", 1), { numbering });
  expect([blocks[0].type, issues]).toEqual(["paragraph", []]);
});

test("items are indented by their list, or by themselves, but not by their style", () => {
  const styles = `<w:style w:styleId="Item"><w:pPr><w:ind w:left="720"/></w:pPr></w:style>`;
  const place = w("pStyle", "Item") + `<w:numPr>${w("numId", 2)}</w:numPr>`;
  const body = p(r("a"), place) + p(r("b"), `${place}<w:ind w:left="360"/>`);
  const { blocks } = readWord(body, { numbering, styles });
  const items = blocks[0].content as RichDocumentNode[];
  const indents = items.map(({ content }) => (content![0] as ParagraphNode).attrs!.indentLeft);
  expect(indents).toEqual([undefined, 18]);
});

test.each([
  ["unsupported or ambiguous Word comment numbering", "unsupported numbering styles", item("a", 9)],
  ["discontinuous list nesting", undefined, p(r("a")) + item("b", 1, 1)],
  [
    "unqualified numbering shared across table-cell stories",
    undefined,
    item("a", 1) + table(item("b", 1)),
  ],
  [
    "Word continuation exceeds the supported list start limit",
    undefined,
    item("a", 3) + p(r("b")) + item("c", 3),
  ],
])("%s", (phrase, second, body) => {
  expect(phrases(body, { numbering })).toEqual(second ? [phrase, second] : [phrase]);
});
