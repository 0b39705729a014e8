import { describe, expect, test } from "vitest";
import type { CommentTextMark, DocumentComment, DocumentReview } from "../model/review-state";
import type { Mark, RichDocument } from "../model/rich-document";
import { documentOf, everything, item, paragraph, text } from "../testing/documents";
import { commentThreads, defaultCommentInitials } from "./comments";
import { nextReviewId } from "./review-ids";
import { documentRevisions, resolveDocumentChanges } from "./tracked-changes";
import { validateReview } from "./validate-review";

const date = "2024-05-31T09:00:00Z";
const comment = (id: number, more: object = {}): DocumentComment => ({
  id,
  text: "a",
  author: "Ada",
  date,
  resolved: false,
  ...more,
});
const commented = (id: number): Mark => ({ type: "comment", attrs: { id } });
const change = (type: "insertion" | "deletion", id = 1, more: object = {}): Mark => ({
  type,
  attrs: { id, author: "Ada", date, ...more },
});

const reviewed = (review: DocumentReview, ...marks: Mark[]): RichDocument => ({
  ...documentOf(paragraph(text("a", ...marks))),
  review,
});

test("fills in what a document doesn't say", () => {
  const defaults = { enabled: false, author: "User", display: "markup", comments: [] };
  expect(validateReview(documentOf())).toEqual(defaults);
  const empty = { enabled: 1, author: "", display: null, comments: null, commentFormatting: "" };
  expect(validateReview(reviewed(empty as never))).toEqual(defaults);
});

const settings = "Invalid document review settings.";
const formatting = "Invalid comment default formatting.";
const invalid = "Invalid document comment.";
const parent = "Comment replies must refer to an existing root comment.";
const bold: CommentTextMark = { type: "bold" };
const small: CommentTextMark = { type: "textStyle", attrs: { fontSize: "5pt" } };
const plainBody = { type: "doc", content: [{ type: "paragraph" }, { type: "paragraph" }] };

describe("refuses", () => {
  test.each<[string, DocumentReview, string]>([
    ["a blank author", { author: " " }, settings],
    ["an unknown display", { display: "all" as never }, settings],
    ["1,001 comments", { comments: Array(1_001).fill(comment(1)) }, settings],
    ["a default mark twice", { commentFormatting: [bold, bold] }, formatting],
    ["a small default size", { commentFormatting: [small] }, "Invalid comment font size."],
    ["a missing comment", { comments: [null as never] }, invalid],
    ["id 0", { comments: [comment(0)] }, invalid],
    ["id 2,147,483,648", { comments: [comment(2_147_483_648)] }, invalid],
    ["an id twice", { comments: [comment(1), comment(1)] }, invalid],
    [
      "a body with another text",
      { comments: [comment(1, { body: plainBody })] },
      "Rich comment text and body disagree.",
    ],
    ["its own reply", { comments: [comment(1, { parentId: 1 })] }, "Invalid comment reply parent."],
    [
      "a null parent",
      { comments: [comment(1, { parentId: null })] },
      "Invalid comment reply parent.",
    ],
    ["a reply to nothing", { comments: [comment(1, { parentId: 2 })] }, parent],
    [
      "a reply to a reply",
      { comments: [comment(1), comment(2, { parentId: 1 }), comment(3, { parentId: 2 })] },
      parent,
    ],
    [
      "a short durable id",
      { comments: [comment(1, { durableId: "1" })] },
      "Invalid durable comment identifier.",
    ],
    [
      "a durable id in both cases",
      { comments: [comment(1, { durableId: "0000000a" }), comment(2, { durableId: "0000000A" })] },
      "Duplicate durable comment identifier.",
    ],
    [
      "a tab in initials",
      { comments: [comment(1, { initials: "\t" })] },
      "Invalid comment initials.",
    ],
  ])("%s", (_, review, sentence) => {
    expect(() => validateReview(reviewed(review))).toThrow(sentence);
  });

  test.each([
    "2024-13-01T00:00:00Z",
    "2024-01-32T00:00:00Z",
    "2024-01-01T24:00:00Z",
    "2024-01-01T00:00:00.1Z",
    "2024-01-01T00:00:00+00:00",
  ])("the date %s", (wrong) => {
    expect(() => validateReview(reviewed({ comments: [comment(1, { date: wrong })] }))).toThrow(
      invalid,
    );
  });

  const reply = comment(2, { parentId: 1 });
  test.each<[string, Mark[], string]>([
    ["an unknown comment", [commented(3)], "The document contains an unknown comment reference."],
    [
      "a mark without attributes",
      [{ type: "comment" } as never],
      "The document contains an unknown comment reference.",
    ],
    [
      "a reply with an anchor",
      [commented(2)],
      "A comment reply cannot have a separate document anchor.",
    ],
    [
      "a change without a date",
      [change("insertion", 1, { date: null })],
      "Invalid tracked change.",
    ],
    [
      "text inserted and deleted",
      [change("insertion"), change("deletion")],
      "A text run cannot be both inserted and deleted.",
    ],
  ])("%s in the text", (_, marks, sentence) => {
    const model = reviewed({ comments: [comment(1), reply] }, ...marks);
    expect(() => validateReview(model)).toThrow(sentence);
  });
});

test("30 February stays as it was written, with its milliseconds", () => {
  const model = reviewed({ comments: [comment(1, { date: "2024-02-30T00:00:00.123Z" })] });
  expect(validateReview(model).comments[0].date).toBe("2024-02-30T00:00:00.123Z");
});

describe("tracked changes", () => {
  const untouched = paragraph("untouched");
  const model = documentOf(untouched, {
    type: "bulletList",
    content: [
      item(
        paragraph(
          "a",
          text("b", change("insertion", 1), { type: "bold" }),
          text("c", change("deletion", 2)),
          { type: "hardBreak", marks: [change("deletion", 2)] },
          text("d", change("deletion", 2)),
        ),
      ),
    ],
  });
  const list = (document: RichDocument) => JSON.stringify(document.doc.content![1]);

  test("are listed once each, with all their text", () => {
    expect(documentRevisions(model.doc)).toEqual([
      { type: "insertion", id: 1, author: "Ada", date, text: "b" },
      { type: "deletion", id: 2, author: "Ada", date, text: "cd" },
    ]);
  });

  test.each<[string, "accept" | "reject", number | undefined, string[], string[]]>([
    ["accepting all", "accept", undefined, ["a", "b"], []],
    ["rejecting all", "reject", undefined, ["a", "c", "d"], []],
    ["accepting one", "accept", 2, ["a", "b"], ["insertion"]],
    ["rejecting one", "reject", 1, ["a", "c", "d"], ["deletion"]],
  ])("%s", (_, decision, id, texts, left) => {
    const resolved = resolveDocumentChanges(model, decision, id);
    const json = list(resolved);
    expect([...json.matchAll(/"text":"(.)"/g)].map(([, letter]) => letter)).toEqual(texts);
    expect([...new Set(json.match(/insertion|deletion/g))]).toEqual(left);
    expect(resolved.doc.content![0]).toBe(untouched);
  });

  test("can only be accepted or rejected", () => {
    expect(() => resolveDocumentChanges(model, "keep" as never)).toThrow(
      "Choose Accept or Reject.",
    );
  });

  test("a paragraph stays when all of its text goes", () => {
    const gone = documentOf(paragraph(text("a", change("deletion"))));
    expect(resolveDocumentChanges(gone, "accept").doc.content).toEqual([
      { type: "paragraph", content: [] },
    ]);
  });
});

test("new ids differ from all in use", () => {
  const draws = [0, 1.5, 1, 3, 11, 12, 13];
  const comments = everything.review!.comments;
  expect(nextReviewId(everything.doc, comments, () => draws.shift()!)).toBe(13);
  expect(() => nextReviewId(everything.doc, comments, () => 1)).toThrow(
    "Could not allocate a document annotation. Try again.",
  );
  expect(nextReviewId(everything.doc)).toBeGreaterThan(0);
});

test("threads keep the order of the list, and a lost reply belongs to none", () => {
  const [late, root, lost, next] = [
    comment(2, { parentId: 1 }),
    comment(1),
    comment(3, { parentId: 9 }),
    comment(4, { parentId: 1 }),
  ];
  expect(commentThreads([late, root, lost, next])).toEqual([
    { comment: root, replies: [late, next] },
  ]);
});

test.each([
  ["Ada Lovelace", "AL"],
  ["  AL ", "AL"],
  ["ÄÖ12", "ÄÖ12"],
  ["ABCDE", "A"],
  ["maria de la cruz", "MDLC"],
  ["a b c d e f g h i j k", "ABCDEFGHI"],
  ["😀 x", "😀X"],
  ["", ""],
])("the initials of %j are %j", (author, initials) => {
  expect(defaultCommentInitials(author)).toBe(initials);
});
