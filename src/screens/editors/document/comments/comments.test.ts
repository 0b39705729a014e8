// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import type { CommentBody, DocumentComment } from "../../../../documents/model/review-state";
import type { RichDocument } from "../../../../documents/model/rich-document";
import {
  documentOf,
  everything,
  item,
  paragraph,
  text,
} from "../../../../documents/testing/documents";
import { reviewOf } from "../model/review";
import { checkEdit, paste } from "../testing/check-edit";
import { openEditor } from "../testing/open-editor";
import { applyCommentAction, type CommentAction, type CommentValue } from "./comment-actions";
import { commentBodyOf, createCommentEditor } from "./comment-editor";
import { applyPendingComment, deleteCommentThread, updateCommentRecord } from "./comments";

const bodyOf = (value: string): CommentBody => ({
  type: "doc",
  content: [{ type: "paragraph", content: [text(value) as never] }],
});
const saying = (value: string): CommentValue => ({ text: value, body: bodyOf(value) });

const date = "2024-05-31T09:00:00Z";
const comment = (id: number, more: Partial<DocumentComment> = {}): DocumentComment => ({
  id,
  text: "text",
  author: "Grace",
  date,
  resolved: false,
  ...more,
});
const withComments = (...comments: DocumentComment[]): RichDocument => ({
  ...documentOf(paragraph("Some text")),
  review: { author: "Ada Lovelace", comments },
});
const full = withComments(...Array.from({ length: 1_000 }, (_, i) => comment(i + 1)));

test.each<[string, RichDocument, Omit<CommentAction, "value">, Partial<CommentValue>]>([
  ["Choose a comment action.", withComments(), { kind: "delete" as never }, {}],
  ["Rich comment text and body disagree.", withComments(), { kind: "new" }, { text: "other" }],
  [
    "A comment must contain between 1 and 10,000 text characters.",
    withComments(),
    { kind: "new" },
    saying(" "),
  ],
  ["This comment was removed.", withComments(comment(1)), { kind: "edit", id: 2 }, {}],
  ["This document already contains the maximum 1,000 comments.", full, { kind: "new" }, {}],
  [
    "Reopen this thread before adding a reply.",
    withComments(comment(1, { resolved: true })),
    { kind: "reply", id: 1 },
    {},
  ],
  [
    "Reopen this thread before adding a reply.",
    withComments(comment(1), comment(2, { parentId: 1 })),
    { kind: "reply", id: 2 },
    {},
  ],
  [
    "This comment would exceed the document size limit.",
    {
      ...documentOf(...Array.from({ length: 42 }, () => paragraph("a".repeat(99_800)))),
      review: {},
    },
    { kind: "new" },
    saying("a".repeat(9_999)),
  ],
])("%s", (sentence, model, action, value) => {
  const full = { ...action, value: { ...saying("Why?"), ...value } };
  expect(() => applyCommentAction(model, full)).toThrow(sentence);
});

test("a comment takes the document's formatting once, and keeps its record when edited", () => {
  const model = withComments(comment(1));
  model.review!.commentFormatting = [{ type: "italic" }];
  const providers = { allocate: () => 7, now: () => date };
  const reply = { kind: "reply", id: 1, value: saying("Why?") } as const;
  const { review, anchorId } = applyCommentAction(model, reply, providers);
  expect(anchorId).toBeUndefined();
  expect(review.comments[1]).toEqual({
    id: 7,
    parentId: 1,
    author: "Ada Lovelace",
    initials: "AL",
    text: "Why?",
    body: {
      type: "doc",
      content: [
        {
          type: "paragraph",
          content: [{ type: "text", text: "Why?", marks: [{ type: "italic" }] }],
        },
      ],
    },
    date,
    dateUtc: date,
    resolved: false,
  });
  const edit = { kind: "edit", id: 7, value: saying("So!") } as const;
  const edited = applyCommentAction({ ...model, review }, edit, { now: () => "never" });
  expect(edited.review.comments[1]).toEqual({ ...review.comments[1], ...saying("So!") });
});

test("a comment goes with its thread, and leaves nothing in the text", async () => {
  const opened = openEditor(everything);
  const { editor } = opened;
  editor.commands.selectAll();
  await checkEdit(opened, () => {
    const { doc, selection } = editor.state;
    const pending = { kind: "new", doc, selection } as const;
    applyPendingComment({ editor, model: opened.model() }, pending, saying("All of it"));
  });
  const id = reviewOf(editor.state.doc).comments.at(-1)!.id;
  const anchored = () => JSON.stringify(opened.model().doc).split(`"comment","attrs":{"id":${id}}`);
  expect(anchored().length).toBeGreaterThan(10);

  const { doc, selection } = editor.state;
  const answer = { kind: "reply", id, doc, selection } as const;
  applyPendingComment({ editor, model: opened.model() }, answer, saying("Really?"));
  expect(() =>
    applyPendingComment({ editor, model: opened.model() }, answer, saying("Really?")),
  ).toThrow("The document changed while this comment was open.");
  await checkEdit(opened, () => updateCommentRecord(editor, id, { resolved: true }));
  await checkEdit(opened, () => deleteCommentThread(editor, id));
  expect(anchored()).toHaveLength(1);
  expect(reviewOf(editor.state.doc).comments).toEqual(everything.review!.comments);
  expect(deleteCommentThread(editor, id)).toBe(false);
  expect(opened.messages).toEqual([]);
});

test("the comment editor holds what a comment may hold, and nothing else", () => {
  const refused = vi.fn();
  const { body } = everything.review!.comments![0]!;
  const editor = createCommentEditor({ body: body!, label: "Comment text", refused });
  editor.mount(document.body.appendChild(document.createElement("div")));
  const read = () => commentBodyOf(editor.state.doc);
  expect(read()).toEqual(body);

  editor.commands.selectAll();
  paste(
    editor,
    `<h1>Title</h1><ol start="99999" type="a"><li><p>one</p><p>two</p></ol>` +
      `<a href="http://a.org">plain</a> <a href="HTTPS://A.org">link</a><img src="a.png">`,
  );
  expect(refused).not.toHaveBeenCalled();
  expect(JSON.stringify(read())).toContain(`"text":"link"`);
  expect(JSON.stringify(read()).match(/"href":"[^"]*"/g)).toEqual([`"href":"https://a.org/"`]);

  editor.commands.selectAll();
  paste(
    editor,
    `<table><tr><th>Name</th><th>Qty</th></tr>
      <tr><td><p>Pear</p><p><b>ripe</b></p></td><td> 3 </td></tr></table>`,
  );
  expect(editor.getText({ blockSeparator: "\n" })).toBe("Name\tQty\nPear ripe\t3");

  const before = read();
  editor.commands.insertContent("a".repeat(10_001));
  expect(refused).toHaveBeenCalledWith(
    "A comment must contain between 1 and 10,000 text characters.",
  );
  expect(read()).toEqual(before);
  editor.destroy();
});

test("a numbered list in a comment goes on counting behind a remark", () => {
  const content = ["a", "b", "c"].map((words) => item(paragraph(words)));
  const body = { type: "doc", content: [{ type: "orderedList", content }] } as CommentBody;
  const editor = createCommentEditor({ body, label: "Comment text", refused: vi.fn() });
  editor.mount(document.createElement("div"));
  editor.commands.setTextSelection(8); // before "b"
  editor.commands.liftListItem("listItem");
  expect(editor.state.doc.lastChild!.attrs.start).toBe(2);
  editor.destroy();
});

test("Delete in a comment draws up the next item of a list", () => {
  const content = ["a", "b"].map((words) => item(paragraph(words)));
  const body = { type: "doc", content: [{ type: "bulletList", content }] } as CommentBody;
  const editor = createCommentEditor({ body, label: "Comment text", refused: vi.fn() });
  editor.mount(document.createElement("div"));
  editor.commands.setTextSelection(4); // behind "a"
  const press = { key: "Delete", bubbles: true, cancelable: true };
  editor.view.dom.dispatchEvent(new KeyboardEvent("keydown", press));
  expect(String(editor.state.doc)).toBe('doc(bulletList(listItem(paragraph("ab"))))');
  editor.destroy();
});
