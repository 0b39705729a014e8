import { expect, test } from "vitest";
import type { InlineNode, Mark } from "../../model/rich-document";
import { paragraph, text } from "../../testing/documents";
import { spreadText } from "./spread-text";

const bold: Mark = { type: "bold" };
const lineBreak: InlineNode = { type: "hardBreak" };

/** The texts of the old runs after the edit. */
function spread(before: InlineNode[], after: InlineNode[]): string[] | undefined {
  const texts = spreadText(before, after, (run) => run.text !== "\t");
  return (
    texts && before.flatMap((node) => (node.type === "text" ? [texts.get(node) ?? node.text] : []))
  );
}
const content = (...nodes: (InlineNode | string)[]) => paragraph(...nodes).content!;

test.each<[string, InlineNode[], InlineNode[], string[] | undefined]>([
  [
    "both sides of two line breaks",
    content("one", lineBreak, lineBreak, "two"),
    content("uno", lineBreak, lineBreak, "due"),
    ["uno", "due"],
  ],
  ["a line break deleted", content("one", lineBreak, "two"), content("onetwo"), undefined],
  ["both sides of a tab", content("one", "\t", "two"), content("uno\tdue"), ["uno", "\t", "due"]],
  ["typed after a tab", content("\t", "two"), content("\tto two"), ["\t", "to two"]],
  [
    "typed where the look changes",
    content("one", text("two", bold)),
    content("one", text("2two", bold)),
    ["one", "2two"],
  ],
  [
    "several looks at once",
    content("one ", text("two", bold), " three"),
    content("uno ", text("due", bold), " tre"),
    ["uno ", "due", " tre"],
  ],
  ["half of a character", content("a😀"), content("a😁"), ["a😁"]],
  ["text of a new look", content("one"), content("one", text("two", bold)), undefined],
])("%s", (_, before, after, texts) => {
  expect(spread(before, after)).toEqual(texts);
});
