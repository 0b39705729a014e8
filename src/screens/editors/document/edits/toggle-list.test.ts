// @vitest-environment jsdom
import type { Editor } from "@tiptap/core";
import { TextSelection, type Selection } from "@tiptap/pm/state";
import fc from "fast-check";
import { expect, test } from "vitest";
import type { BlockNode } from "../../../../documents/model/rich-document";
import { cell, documentOf, heading, paragraph, row } from "../../../../documents/testing/documents";
import "../testing/no-layout";
import { kindsAround } from "../selection/selection-format";
import { openEditor } from "../testing/open-editor";
import { toggleList } from "./toggle-list";

const item = (...content: BlockNode[]) => ({ type: "listItem" as const, content });
const inner: BlockNode = { type: "bulletList", content: [item(paragraph("c"))] };
const model = documentOf(
  paragraph("a"),
  { type: "bulletList", content: [item(paragraph("b"), inner), item(paragraph("d"))] },
  paragraph(""),
  heading(1, "e"),
  { type: "blockquote", content: [paragraph("quoted"), paragraph("twice")] },
  { type: "orderedList", content: ["f", "", "g"].map((text) => item(paragraph(text))) },
);

test("lists of many paragraphs become and end as the toolkit's own do", () => {
  const [theirs, ours] = [openEditor(model), openEditor(model)];
  const docs = new Map([theirs, ours].map(({ editor }) => [editor, editor.state.doc]));
  const place = fc.integer({ min: 0, max: theirs.editor.state.doc.content.size });
  fc.assert(
    fc.property(place, place, fc.boolean(), (from, to, isNumbered) => {
      for (const [{ view, state }, doc] of docs) {
        const tr = state.tr.replaceWith(0, state.doc.content.size, doc.content);
        const selection = TextSelection.between(tr.doc.resolve(from), tr.doc.resolve(to));
        view.dispatch(tr.setSelection(selection));
      }
      if (isNumbered) theirs.editor.commands.toggleOrderedList();
      else theirs.editor.commands.toggleBulletList();
      toggleList(ours as never, isNumbered ? "orderedList" : "bulletList");
      const [expected, state] = [theirs.editor.state, ours.editor.state];
      expect(state.doc.toJSON()).toEqual(expected.doc.toJSON());
      expect(state.selection.toJSON()).toEqual(expected.selection.toJSON());
    }),
  );
});

test.each(["document", "cell", "quotation"])(
  "in a %s, only text gets numbers of its own",
  (place) => {
    const [table, rule, end]: BlockNode[] = [
      { type: "table", content: [row(cell("x"))] },
      { type: "horizontalRule" },
      { type: "pageBreak" },
    ];
    const blocks = [rule!, paragraph("one"), end!, table!, paragraph("two")];
    const around: Record<string, (content: BlockNode[]) => BlockNode[]> = {
      document: (content) => content,
      cell: (content) => [{ type: "table", content: [row({ type: "tableCell", content })] }],
      quotation: (content) => [{ type: "blockquote", content }],
    };
    const within = around[place]!;
    const opened = openEditor(documentOf(...within(blocks)));
    const { editor } = opened;
    const places: number[] = [];
    editor.state.doc.descendants((node, pos) => {
      if (node.text === "one" || node.text === "two") places.push(pos);
    });
    editor.commands.setTextSelection({ from: places[0]!, to: places[1]! });
    toggleList(opened as never, "orderedList");
    const items = [item(paragraph("one"), end!, table!), item(paragraph("two"))];
    const expected = openEditor(
      documentOf(...within([rule!, { type: "orderedList", content: items }])),
    );
    expect(editor.state.doc.toJSON()).toEqual(expected.editor.state.doc.toJSON());
    const { $from, $to } = editor.state.selection;
    expect([$from.parent.textContent, $to.parent.textContent]).toEqual(["one", "two"]);

    if (place === "document") editor.commands.selectAll();
    toggleList(opened as never, "orderedList");
    const before = openEditor(documentOf(...within(blocks)));
    expect(editor.state.doc.toJSON()).toEqual(before.editor.state.doc.toJSON());
  },
);

test("each selected cell gets and loses its list as it would alone", () => {
  const [a, b] = [paragraph("a"), paragraph("b")];
  const list = (type: "bulletList" | "orderedList", ...content: BlockNode[]) => ({
    type,
    content: content.map((block) => item(block)),
  });
  const contents: BlockNode[][] = [
    [a],
    [a, heading(1, "b")],
    [list("bulletList", a, b)],
    [list("orderedList", a, b)],
    [{ type: "bulletList", content: [item(a, inner), item(b)] }],
    [{ type: "blockquote", content: [a, b] }],
    [a, list("orderedList", b)],
  ];
  const cellNodes = contents.map((content) => ({ type: "tableCell" as const, content }));
  // Few cells are changed one by one, and many at once.
  for (const rows of [1, 20]) {
    const table: BlockNode = {
      type: "table",
      content: Array.from({ length: rows }, () => row(...cellNodes)),
    };
    const [theirs, ours] = [openEditor(documentOf(table)), openEditor(documentOf(table))];
    for (const type of ["bulletList", "orderedList", "orderedList"] as const) {
      selectCells(ours.editor);
      const cells = selectCells(theirs.editor).map(({ $from, $to }) =>
        TextSelection.between($from, $to),
      );
      const isIn = ({ $from }: Selection) => kindsAround($from).includes(type);
      const changed = cells.filter((text) => isIn(text) === isIn(cells[0]!));
      for (const { from, to } of changed.sort((a, b) => b.from - a.from))
        theirs.editor.chain().setTextSelection({ from, to }).toggleList(type, "listItem").run();
      toggleList(ours as never, type);
      expect(ours.editor.state.doc.toJSON()).toEqual(theirs.editor.state.doc.toJSON());
    }
  }
});

test("lists in cells are refused while changes are tracked", () => {
  const table: BlockNode = { type: "table", content: [row(cell("a"), cell("b"))] };
  const review = { enabled: true, author: "Ada" };
  const opened = openEditor({ ...documentOf(table), review });
  selectCells(opened.editor);
  toggleList(opened as never, "bulletList");
  expect(opened.messages).toEqual(["Turn off Track changes before changing document structure."]);
});

/** All cells. The last one comes first, and decides whether lists come or go. */
function selectCells(editor: Editor) {
  const places: number[] = [];
  editor.state.doc.descendants(({ type }, pos) => {
    if (type.name === "tableCell") places.push(pos);
  });
  editor.commands.setCellSelection({ anchorCell: places[0]!, headCell: places.at(-1)! });
  return editor.state.selection.ranges;
}
