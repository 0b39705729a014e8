// @vitest-environment jsdom
import fc from "fast-check";
import { expect, test } from "vitest";
import type {
  BlockNode,
  InlineNode,
  Mark,
  RichDocument,
} from "../../../../documents/model/rich-document";
import { validateRichDocument } from "../../../../documents/model/validate";
import {
  atTheLimits,
  documentOf,
  everything,
  paragraph,
  text,
} from "../../../../documents/testing/documents";
import { createEditor } from "../create-editor";
import { checkEdit, expectSame, type } from "../testing/check-edit";
import { openEditor } from "../testing/open-editor";
import { toEditor } from "./to-editor";
import { toModel } from "./to-model";

const { schema } = createEditor(documentOf(), false, {
  report: () => {},
  latestModel: () => documentOf(),
});

/** Also without the records that the nodes were made from, as after edits everywhere. */
function expectToOpenWhole(model: RichDocument) {
  const doc = toEditor(validateRichDocument(model), schema);
  doc.check();
  expectSame(toModel(model, doc), model);
  const rewritten = toModel(model, schema.nodeFromJSON(doc.toJSON()));
  expectSame(validateRichDocument(rewritten), model);
}

test.each(Object.entries(atTheLimits))("%s open whole", (_, model) => {
  const doc = toEditor(model, schema);
  expectSame(validateRichDocument(toModel(model, doc)), model);
});

test("a line end in text opens as a break, and in program text as it is", () => {
  const lines = text("a\r\nb\n");
  const doc = toEditor(
    documentOf(paragraph(lines), { type: "codeBlock", content: [lines] }),
    schema,
  );
  expect(doc.children.map(String)).toEqual([
    'paragraph("a", hardBreak, "b", hardBreak)',
    'codeBlock("a\\nb\\n")',
  ]);
});

const marks = fc.uniqueArray(
  fc.constantFrom<Mark[]>(
    { type: "bold" },
    { type: "code" },
    { type: "superscript" },
    { type: "textStyle" },
    { type: "textStyle", attrs: { color: "#FF0000", fontFamily: null } },
    { type: "link", attrs: { href: "MAILTO:a@example.org" } },
  ),
  { selector: ({ type }) => type },
);
const run = fc.record({
  type: fc.constant("text" as const),
  text: fc.constantFrom("", "a", "b\tc", "\n", "👩‍🚀"),
  marks,
});
const inline = fc.oneof<fc.Arbitrary<InlineNode>[]>(
  run,
  fc.record({ type: fc.constant("hardBreak" as const), marks }),
  fc.constant({ type: "footnote", attrs: { text: "note" } } as const),
);

const { block } = fc.letrec<{ block: BlockNode }>((tie) => {
  const some = <Item>(item: fc.Arbitrary<Item>) => fc.array(item, { maxLength: 3 });
  const of = (type: string, item: fc.Arbitrary<unknown>) =>
    fc.record({ type: fc.constant(type), content: some(item) }, { requiredKeys: ["type"] });
  const item = of("listItem", tie("block"));
  const table = fc.record({
    type: fc.constant("table"),
    content: fc
      .tuple(of("tableCell", tie("block")))
      .map((content) => [{ type: "tableRow", content }]),
  });
  const blocks = [
    of("paragraph", inline),
    of("codeBlock", fc.oneof(run, fc.constant({ type: "hardBreak" }))),
    of("bulletList", item),
    of("orderedList", item),
    of("blockquote", tie("block")),
    table,
    fc.constantFrom({ type: "pageBreak" }, { type: "horizontalRule" }, { type: "bibliography" }),
  ];
  return {
    block: fc.oneof({ maxDepth: 4, depthSize: "small" }, ...blocks) as fc.Arbitrary<BlockNode>,
  };
});

test("every valid document opens whole", () => {
  fc.assert(
    fc.property(fc.array(block, { maxLength: 3 }), (content) =>
      expectToOpenWhole(documentOf(...content)),
    ),
  );
});

test("everything that a document can hold is written in, undone and saved", async () => {
  expectToOpenWhole(everything);
  const opened = openEditor(everything);
  opened.editor.commands.setTextSelection(5);
  const after = await checkEdit(opened, () => type(opened.editor, "new "));
  expect(JSON.stringify(after.doc)).toContain("new ");
  expect(opened.messages).toEqual([]);
});

test("a long document stays as small as it was when one letter is typed", () => {
  const model = atTheLimits["20,000 nodes"];
  const opened = openEditor(model);
  type(opened.editor, "a");
  const size = (value: unknown) => JSON.stringify(value).length;
  expect(size(opened.model().doc)).toBeLessThanOrEqual(size(model.doc) + 1);
  expect(opened.messages).toEqual([]);
});

test("runs that are longer together than one may be stay apart in the file", () => {
  const half = "0123456789".repeat(10_000);
  const opened = openEditor(documentOf(paragraph(half, text(half))));
  type(opened.editor, "a");
  expect(opened.messages).toEqual([]);
  expect(opened.model().doc.content![0].content).toHaveLength(3);
});
