import { describe, expect, test } from "vitest";
import type { CommentBody, CommentTextMark } from "../model/review-state";
import {
  commentBody,
  commentBodyText,
  formatCommentBody,
  validateCommentBody,
} from "./comment-body";
import { commentLinkHref } from "./comment-link";

/** Comments come from files and other processes: nothing about them is known. */
const body = (...content: unknown[]) => ({ type: "doc", content }) as CommentBody;
const node = (type: string, ...content: unknown[]) => ({ type, content });
const text = (value: string, ...marks: object[]) => ({ type: "text", text: value, marks });
const paragraph = (value: string, ...marks: object[]) => node("paragraph", text(value, ...marks));
const listed = (...rest: unknown[]) =>
  node("bulletList", node("listItem", paragraph("a"), ...rest));
const nested = (depth: number): object => (depth > 1 ? listed(nested(depth - 1)) : listed());
const numbered = (attrs: object) => ({ ...listed(), type: "orderedList", attrs });
const times = <Item>(count: number, item: Item): Item[] => Array(count).fill(item);

test.each<[string, CommentBody]>([
  ["nine lists in one another", body(nested(9))],
  ["500 paragraphs", body(...times(500, paragraph("a")))],
  ["unset attributes", body({ ...paragraph("a"), attrs: { textAlign: null } })],
  ["numbers from 9,999", body(numbered({ start: 9_999, type: "1", other: null }))],
  ["10,000 characters", body(paragraph("a".repeat(10_000)))],
  [
    "any number of decimals",
    body(paragraph("a", { type: "textStyle", attrs: { fontSize: "10.125pt" } })),
  ],
  [
    "the normal form of a link",
    body(paragraph("a", { type: "link", attrs: { href: "https://example.org/" } })),
  ],
])("accepts %s", (_, comment) => {
  expect(validateCommentBody(comment)).toBe(comment);
});

const numbering = "Comment numbering starts at 1–9,999 and uses decimal numbers.";
const length = "A comment must contain between 1 and 10,000 text characters.";
const nesting = "Unsupported rich comment list nesting.";
const mark = (type: string, attrs?: object) => body(paragraph("a", { type, attrs }));

describe("refuses", () => {
  test.each<[string, CommentBody, string]>([
    ["no paragraph at all", body(), "Invalid rich comment body."],
    ["501 blocks", body(...times(501, paragraph("a"))), "Invalid rich comment body."],
    [
      "a 501st paragraph in a list",
      body(...times(499, paragraph("a")), listed(listed())),
      "Unsupported rich comment paragraph.",
    ],
    ["a tenth list level", body(nested(10)), nesting],
    ["an empty list", body(node("bulletList")), nesting],
    ["a heading", body(node("heading")), "Unsupported rich comment block."],
    [
      "a note",
      body(node("paragraph", node("footnote"))),
      "Unsupported rich comment inline content.",
    ],
    [
      "two paragraphs in an item",
      body(listed(paragraph("b"))),
      "Use one paragraph followed by optional nested lists in a comment list item.",
    ],
    [
      "an aligned paragraph",
      body({ ...paragraph("a"), attrs: { textAlign: "left" } }),
      "Unsupported rich comment paragraph.",
    ],
    ["numbers from 0", body(numbered({ start: 0 })), numbering],
    ["letters for numbers", body(numbered({ type: "a" })), numbering],
    [
      "2,001 children",
      body(node("paragraph", ...times(2_001, text("a")))),
      "Invalid rich comment structure.",
    ],
    [
      "too many nodes",
      body(...times(5, node("paragraph", ...times(1_000, text("a"))))),
      "Rich comment contains too many elements.",
    ],
    ["an empty run", body(paragraph("")), "Invalid rich comment content."],
    ["a paragraph end over 10,000", body(...times(2, paragraph("a".repeat(5_000)))), length],
    ["blanks only", body(paragraph(" \n")), length],
    ["code", mark("code"), "Unsupported rich comment formatting."],
    ["a null on a plain mark", mark("bold", { level: null }), "Invalid rich comment mark."],
    [
      "a plain HTTP link",
      mark("link", { href: "http://example.org" }),
      "Invalid comment link. Use an HTTPS or email link.",
    ],
    [
      "a link in another form",
      mark("link", { href: "https://Example.org" }),
      "Invalid comment link.",
    ],
    [
      "a link with a target",
      mark("link", { href: "https://example.org/", target: "_blank" }),
      "Invalid comment link.",
    ],
    ["a font that ends a style", mark("textStyle", { fontFamily: "a;b" }), "Invalid comment font."],
    ["an empty colour", mark("textStyle", { color: "" }), "Invalid comment color."],
    ["a size of 5.5", mark("textStyle", { fontSize: "5.5pt" }), "Invalid comment font size."],
    ["an unknown style", mark("textStyle", { weight: 1 }), "Unsupported rich comment text style."],
  ])("%s", (_, comment, sentence) => {
    expect(() => validateCommentBody(comment)).toThrow(sentence);
  });
});

test("an empty comment is allowed where one is stored, not where one is written", () => {
  const empty = body(node("paragraph"));
  expect(validateCommentBody(empty, { allowEmpty: true })).toBe(empty);
  expect(() => validateCommentBody(empty)).toThrow(length);
});

test("default formatting lies beneath a run's own", () => {
  const defaults: CommentTextMark[] = [
    { type: "bold" },
    { type: "textStyle", attrs: { fontFamily: "Arial", fontSize: "10pt" } },
  ];
  const own = [{ type: "italic" }, { type: "textStyle", attrs: { fontSize: "12pt" } }];
  const comment = body(paragraph("a", ...own));
  expect(formatCommentBody(comment, defaults)).toEqual(
    body(
      paragraph(
        "a",
        { type: "bold" },
        { type: "textStyle", attrs: { fontFamily: "Arial", fontSize: "12pt" } },
        { type: "italic" },
      ),
    ),
  );
  expect(comment).toEqual(body(paragraph("a", ...own)));
});

test("plain text becomes paragraphs and back", () => {
  const comment = commentBody({ text: "a\n\nb" });
  expect(comment.content).toHaveLength(3);
  expect(commentBodyText(comment)).toBe("a\n\nb");
  const broken = node("paragraph", text("a"), { type: "hardBreak" }, text("b"));
  expect(commentBodyText(body(broken, listed()))).toBe("a\nb\na");
});

const plain = "Use an HTTPS or email link of up to 2,000 characters.";
const complete = "Use a complete HTTPS or email link.";
const unsafe = "Use an HTTPS or email link without a username or password.";

test.each([
  [" https://example.org", plain],
  ["https://example.org/\t", plain],
  ["https://exam\nple.org/", plain],
  ["example.org", complete],
  ["javascript:alert(1)", unsafe],
  ["https://ada:secret@example.org/", unsafe],
  [`https://example.org/${"é".repeat(700)}`, unsafe], // longer than 2,000 once normalised
])("refuses the link %j", (link, sentence) => {
  expect(() => commentLinkHref(link)).toThrow(sentence);
});

test("links take their normal form", () => {
  expect(commentLinkHref("HTTPS://Example.org")).toBe("https://example.org/");
});
