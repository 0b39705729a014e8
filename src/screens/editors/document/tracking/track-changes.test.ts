// @vitest-environment jsdom
import type { Editor } from "@tiptap/core";
import { TextSelection } from "@tiptap/pm/state";
import { afterEach, describe, expect, test, vi } from "vitest";
import type { DocumentReview } from "../../../../documents/model/review-state";
import type { BlockNode, Mark, RichDocumentNode } from "../../../../documents/model/rich-document";
import { resolveDocumentChanges } from "../../../../documents/review/tracked-changes";
import { everything, heading, paragraph, text } from "../../../../documents/testing/documents";
import { setParagraphStyle } from "../edits/set-paragraph-style";
import { setParagraphs } from "../edits/set-paragraphs";
import { toggleList } from "../edits/toggle-list";
import { replaceAll } from "../find/find-and-replace";
import { documentSummary } from "../model/document-summary";
import { changeReview, reviewOf } from "../model/review";
import type { OpenDocument } from "../open-document";
import { checkEdit, expectSame, paste, type } from "../testing/check-edit";
import { openEditor, type OpenEditor } from "../testing/open-editor";
import { resolveTrackedChanges } from "./resolve-changes";

const structure = "Turn off Track changes before changing document structure.";
const paragraphs =
  "Turn off Track changes before changing paragraph or table structure. Text changes remain recorded.";
const deleted = "Use Accept or Reject to resolve deleted text before editing it.";

afterEach(() => void vi.useRealTimers());

function open(content: BlockNode[], review: DocumentReview = { enabled: true, author: "Ada" }) {
  return openEditor({ kind: "document", doc: { type: "doc", content }, review });
}

/** As in "a +b+ -c-", where b was inserted and c deleted. */
function shown({ editor }: OpenEditor): string {
  const signs: Record<string, string> = { insertion: "+", deletion: "-" };
  const lines: string[] = [];
  editor.state.doc.forEach((block) => {
    let line = "";
    block.forEach((node) => {
      const sign = signs[node.marks.find((mark) => signs[mark.type.name])?.type.name ?? ""] ?? "";
      line += sign + (node.text ?? "※") + sign;
    });
    lines.push(line);
  });
  return lines.join("\n");
}

const changes = ({ editor }: OpenEditor) => documentSummary(editor.state.doc).revisions;

/** Selects the text, or puts the cursor behind it. */
function select({ editor }: OpenEditor, wanted: string, isCursor = false) {
  const { doc } = editor.state;
  doc.descendants((node, pos) => {
    const start = node.isTextblock ? node.textContent.indexOf(wanted) : -1;
    if (start < 0) return;
    const [from, to] = [pos + 1 + start, pos + 1 + start + wanted.length];
    const selection = TextSelection.create(doc, isCursor ? to : from, to);
    editor.view.dispatch(editor.state.tr.setSelection(selection));
  });
}
const goBehind = (opened: OpenEditor, wanted: string) => select(opened, wanted, true);

function press({ state, view }: Editor, key: "Backspace" | "Delete") {
  view.dom.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }));
  if (!view.state.doc.eq(state.doc)) return; // a selection was deleted
  const { from } = state.selection;
  // In a real page, the browser deletes a single letter.
  view.dispatch(
    key === "Delete" ? state.tr.delete(from, from + 1) : state.tr.delete(from - 1, from),
  );
}

test("a typed word is one change, and is gone without a trace when deleted again", async () => {
  const opened = open([paragraph("old")]);
  goBehind(opened, "old");
  await checkEdit(opened, () => type(opened.editor, " new"));
  expect(shown(opened)).toBe("old+ new+");
  expect(changes(opened)).toMatchObject([{ type: "insertion", author: "Ada", text: " new" }]);
  for (let i = 0; i < 4; i += 1) press(opened.editor, "Backspace");
  expect(shown(opened)).toBe("old");
});

test.each([
  ["Backspace", "two", "one -two-"],
  ["Delete", "", "-one- two"],
] as const)("one undo takes back letters that %s deleted at the edge", (key, place, result) => {
  const opened = open([paragraph("one two")]);
  goBehind(opened, place);
  for (let i = 0; i < 3; i += 1) press(opened.editor, key);
  expect(shown(opened)).toBe(result);
  opened.editor.commands.undo();
  expect(shown(opened)).toBe("one two");
});

test("letters deleted one after the other are one change, in both directions", async () => {
  const opened = open([paragraph("one two three")]);
  goBehind(opened, "two");
  await checkEdit(opened, () => {
    for (let i = 0; i < 3; i += 1) press(opened.editor, "Backspace");
  });
  opened.editor.commands.undo();
  expect(shown(opened)).toBe("one two three");
  opened.editor.commands.redo();
  goBehind(opened, "two");
  for (let i = 0; i < 3; i += 1) press(opened.editor, "Delete");
  expect(shown(opened)).toBe("one -two th-ree");
  expect(changes(opened)).toHaveLength(1);
  type(opened.editor, "x");
  expect(shown(opened)).toBe("one -two th-+x+ree");
  press(opened.editor, "Backspace");
  press(opened.editor, "Backspace");
  expect(shown(opened)).toBe("one- two th-ree");
  expect(opened.messages).toEqual([]);
});

test("a replaced word is one change", async () => {
  const opened = open([paragraph("an old word")]);
  select(opened, "old");
  const replaced = await checkEdit(opened, () => type(opened.editor, "new"));
  expect(shown(opened)).toBe("an -old-+new+ word");
  const [deletion, insertion] = changes(opened);
  expect(deletion!.id).toBe(insertion!.id);

  resolveTrackedChanges(opened.editor, "reject", deletion!.id);
  expect(shown(opened)).toBe("an old word");
  opened.editor.commands.undo();
  expectSame(opened.model(), replaced);
  resolveTrackedChanges(opened.editor, "accept", deletion!.id);
  expect(shown(opened)).toBe("an new word");
});

test("five minutes after its first letter, a change ends", () => {
  vi.useFakeTimers({ now: Date.parse("2024-05-31T09:00:00Z"), toFake: ["Date"] });
  const opened = open([paragraph("a")]);
  goBehind(opened, "a");
  for (const minutes of [0, 2, 2, 2]) {
    vi.setSystemTime(Date.now() + minutes * 60_000);
    type(opened.editor, "b");
  }
  expect(changes(opened).map((change) => [change.text, change.date])).toEqual([
    ["bbb", "2024-05-31T09:00:00.000Z"],
    ["b", "2024-05-31T09:06:00.000Z"],
  ]);
});

test("another author's text keeps its change, and what is typed in it gets its own", () => {
  const attrs = { id: 7, author: "Grace", date: new Date().toISOString() };
  const opened = open([paragraph(text("hers", { type: "insertion", attrs }))]);
  goBehind(opened, "he");
  type(opened.editor, "x");
  expect(changes(opened)).toMatchObject([
    { id: 7, author: "Grace", text: "hers" },
    { author: "Ada", text: "x" },
  ]);
  press(opened.editor, "Delete");
  expect(shown(opened)).toBe("+he++x++s+");
});

describe("an edit is judged by its steps", () => {
  const attrs = { id: 7, author: "Grace", date: "2024-05-31T09:00:00Z" };
  const gone: Mark = { type: "deletion", attrs };
  const note: RichDocumentNode = { type: "footnote", attrs: { text: "note" } };
  const content = [
    paragraph("a word ", text("gone", gone), " here", note as never, " end"),
    heading(1, "Title"),
  ];

  test.each<[string, string, (opened: OpenEditor) => unknown]>([
    ["Enter", paragraphs, ({ editor }) => editor.commands.splitBlock()],
    ["a line break", paragraphs, ({ editor }) => editor.commands.setHardBreak()],
    ["a note", paragraphs, ({ editor }) => editor.commands.insertContent(note)],
    ["two paragraphs", paragraphs, ({ editor }) => paste(editor, "<p>a</p><p>b</p>")],
    ["a heading", structure, (opened) => setParagraphStyle(opened as never, 1)],
    ["a list", structure, (opened) => toggleList(opened as never, "bulletList")],
    ["an alignment", paragraphs, ({ editor }) => setParagraphs(editor, { textAlign: "right" })],
    [
      "the end of a deleted run",
      deleted,
      (opened) => {
        goBehind(opened, "gone");
        press(opened.editor, "Backspace");
      },
    ],
    [
      "text within a deleted run",
      deleted,
      (opened) => {
        goBehind(opened, "go");
        type(opened.editor, "x");
      },
    ],
    [
      "text over a note",
      paragraphs,
      (opened) => {
        select(opened, "here end");
        type(opened.editor, "x");
      },
    ],
  ])("%s is refused", (_, sentence, edit) => {
    const opened = open(content);
    goBehind(opened, "word");
    const before = opened.model();
    edit(opened);
    expect(opened.messages).toEqual([sentence]);
    expectSame(opened.model(), before);
  });

  test("formatting, text behind deleted text, and pasted text apply", async () => {
    const opened = open(content);
    select(opened, "word");
    await checkEdit(opened, () => {
      opened.editor.commands.toggleBold();
      goBehind(opened, "gone");
      type(opened.editor, "x");
      goBehind(opened, "Title");
      paste(opened.editor, "<b>s</b> and more");
      goBehind(opened, "a ");
      type(opened.editor, "- ");
    });
    expect(shown(opened)).toBe("a +- +word -gone-+x+ here※ end\nTitle+s++ and more+");
    expect(opened.messages).toEqual([]);
  });
});

test("several edits at once are recorded as what they did together", async () => {
  const opened = open([paragraph("one two three")]);
  const { state, view } = opened.editor;
  await checkEdit(opened, () =>
    view.dispatch(state.tr.delete(9, 14).insertText("X", 5, 8).insertText("abc", 1).delete(2, 4)),
  );
  expect(shown(opened)).toBe("+a+one -two-+X+ -three-");
});

test("many replaced words are recorded, accepted and undone like one", async () => {
  const word = paragraph("a ", text("word", { type: "bold" }), " and a word");
  const opened = open([
    ...Array<BlockNode>(60).fill(word),
    { type: "blockquote", content: [word] },
  ]);
  goBehind(opened, "and");
  await checkEdit(opened, () => {
    const props = { report: () => {} } as unknown as OpenDocument["props"];
    replaceAll({ editor: opened.editor, props }, "word", "text");
  });
  expect(shown(opened).split("\n")[59]).toBe("a -word-+text+ and a -word-+text+");
  const replaced = opened.model();
  await checkEdit(opened, () => resolveTrackedChanges(opened.editor, "accept"));
  expect(shown(opened).split("\n")[59]).toBe("a text and a text");
  expectSame(opened.model(), resolveDocumentChanges(replaced, "accept"));
  const { parent, parentOffset } = opened.editor.state.selection.$from;
  expect(parent.textBetween(0, parentOffset)).toBe("a text and");
});

test("all changes are accepted and rejected as the main process does it", async () => {
  const opened = openEditor(everything);
  for (const decision of ["accept", "reject"] as const) {
    const before = opened.model();
    await checkEdit(opened, () => resolveTrackedChanges(opened.editor, decision));
    expectSame(opened.model(), resolveDocumentChanges(before, decision));
    expect(resolveTrackedChanges(opened.editor, decision)).toBe(false);
    opened.editor.commands.undo();
  }
});

test("words that were selected beside hidden text can be deleted", async () => {
  const opened = open([paragraph("old offer")]);
  select(opened, "old");
  await checkEdit(opened, () => type(opened.editor, "new"));
  changeReview(opened.editor, { display: "final", author: "Ben" });
  select(opened, "oldnew"); // as a double click does
  press(opened.editor, "Delete");
  expect(shown(opened)).toBe("-old- offer");
  select(opened, "old"); // by a search
  expect(opened.editor.state.selection.empty).toBe(false);
});

test("edits are recorded only while the review says so", () => {
  const opened = open([paragraph("a")], {});
  goBehind(opened, "a");
  type(opened.editor, "b");
  changeReview(opened.editor, { enabled: true });
  type(opened.editor, "c");
  changeReview(opened.editor, { enabled: false });
  type(opened.editor, "d");
  expect(shown(opened)).toBe("ab+c+d");
});

test("undo takes back what was written, but never turns tracking off", () => {
  const opened = open([paragraph("a")], {});
  const { editor } = opened;
  goBehind(opened, "a");
  type(editor, "b");
  changeReview(editor, { enabled: true });
  goBehind(opened, "ab");
  type(editor, "c");
  while (editor.commands.undo());
  expect(shown(opened)).toBe("a");
  expect(reviewOf(editor.state.doc).enabled).toBe(true);
  while (editor.commands.redo());
  expect(shown(opened)).toBe("ab+c+");
});
