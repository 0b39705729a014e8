import fc from "fast-check";
import { describe, expect, test } from "vitest";
import {
  atTheLimits,
  cell,
  documentOf,
  everything,
  heading,
  paragraph,
  row,
  text,
} from "../testing/documents";
import { noisePng, pngUrl, smallJpeg, smallPng } from "../testing/pictures";
import type { BlockNode, RichDocument } from "./rich-document";
import { blankDocument } from "./rich-document";
import { validateRichDocument } from "./validate";

test("accepts one of everything, and a blank document", () => {
  const before = structuredClone(everything);
  expect(validateRichDocument(everything)).toBe(everything);
  expect(everything).toEqual(before);
  validateRichDocument({ kind: "document", doc: blankDocument() });
  validateRichDocument({ kind: "document", doc: { type: "doc", content: [] } });
});

test.each(Object.entries(atTheLimits))("accepts %s", (_, model) => {
  expect(() => validateRichDocument(model)).not.toThrow();
});

/** Anything at all, as it may come from a file or another process. */
const loose = (node: unknown) => node as BlockNode;
const withAttributes = (type: string, attrs: object) => loose({ type, attrs });
const marked = (type: string, attrs?: object) =>
  loose({ type: "paragraph", content: [{ type: "text", text: "a", marks: [{ type, attrs }] }] });

const unsupported = "Document is too complex or contains an unsupported element.";
const hierarchy = "Document contains an invalid element hierarchy.";
const indentation = "Invalid paragraph spacing or indentation.";

describe("refuses", () => {
  test.each<[string, BlockNode, string]>([
    ["an unknown node", loose({ type: "constructor" }), hierarchy],
    ["a document in a document", loose({ type: "doc" }), hierarchy],
    [
      "a picture in a paragraph",
      loose({ type: "paragraph", content: [{ type: "image" }] }),
      hierarchy,
    ],
    [
      "formatting that is no list",
      loose({ type: "paragraph", marks: {} }),
      "Invalid text formatting.",
    ],
    ["a vertical tab", paragraph("a\vb"), "Invalid document text."],
    ["half a character", paragraph("a\ud800"), "Invalid document text."],
    ["a run that is too long", paragraph("a".repeat(100_001)), "Invalid document text."],
    [
      "thirteen marks",
      paragraph(text("a", ...Array(13).fill({ type: "bold" }))),
      "Invalid text formatting.",
    ],
    ["an unknown mark", marked("blink"), "Unsupported text formatting."],
    [
      "a plain HTTP link",
      marked("link", { href: "http://example.org" }),
      "Use an HTTPS or email link.",
    ],
    [
      "a login in a link",
      marked("link", { href: "https://ada@example.org" }),
      "Use an HTTPS or email link.",
    ],
    ["a three-digit colour", marked("textStyle", { color: "#f00" }), "Invalid font or color."],
    ["a font size of 97", marked("textStyle", { fontSize: "97pt" }), "Invalid font or color."],
    ["two decimals", marked("textStyle", { fontSize: "12.25pt" }), "Invalid font or color."],
    ["a tab in a font name", marked("textStyle", { fontFamily: "a\tb" }), "Invalid font or color."],
    [
      "the automatic colour before the others",
      marked("textStyle", { color: "red", colorAutomatic: "yes" }),
      "Invalid automatic font color.",
    ],
    [
      "a foreign alignment",
      withAttributes("paragraph", { textAlign: "start" }),
      "Invalid alignment.",
    ],
    ["a length that is no number", withAttributes("paragraph", { spaceAfter: "6" }), indentation],
    ["an indent beyond 720", withAttributes("paragraph", { indentLeft: 721 }), indentation],
    [
      "a hanging indent beyond 144",
      withAttributes("paragraph", { indentFirst: -145 }),
      "Invalid first-line indentation.",
    ],
    ["a flag of 1", withAttributes("paragraph", { keepNext: 1 }), "Invalid paragraph pagination."],
    ["a seventh heading level", heading(7), "Invalid heading."],
    ["a heading without attributes", loose({ type: "heading" }), "Invalid heading."],
    [
      "a list that starts at null",
      withAttributes("orderedList", { start: null }),
      "Invalid list start.",
    ],
    [
      "a paragraph in a row",
      loose({ type: "table", content: [row(loose(paragraph("a")) as never)] }),
      "Invalid table cell.",
    ],
    [
      "a span of null",
      { type: "table", content: [row(cell("a", { colspan: null } as never))] },
      "Invalid table span.",
    ],
    [
      "a picture from elsewhere",
      withAttributes("image", { src: "https://example.org/a.png" }),
      "Pictures must be local PNG or JPEG data.",
    ],
    [
      "a null description",
      withAttributes("image", { src: smallPng, alt: null }),
      "Use picture descriptions up to 1,000 characters.",
    ],
    [
      "a width of 0",
      withAttributes("image", { src: smallPng, width: 0 }),
      "Invalid picture dimensions.",
    ],
    [
      "a blank note",
      paragraph({ type: "footnote", attrs: { text: " " } }),
      "Enter a note of up to 10,000 characters.",
    ],
  ])("%s", (_, node, sentence) => {
    expect(() => validateRichDocument(documentOf(node))).toThrow(sentence);
  });

  test.each<[string, unknown, string]>([
    ["nothing", null, "Invalid document model."],
    ["a workbook", { kind: "workbook" }, "Invalid document model."],
    [
      "a bad layout before a missing body",
      { kind: "document", layout: { top: 3 } },
      "Invalid page setup.",
    ],
    ["a missing body", { kind: "document" }, "Document body is missing."],
  ])("%s", (_, model, sentence) => {
    expect(() => validateRichDocument(model)).toThrow(sentence);
  });
});

test.each([
  withAttributes("image", { src: smallPng, width: null, height: null }),
  withAttributes("image", { src: smallJpeg.replace("jpeg", "png") }),
  marked("link", { href: "HTTPS://example.org" }),
  marked("textStyle", { color: "", fontSize: "96.5pt", colorAutomatic: null, ligatures: null }),
])("accepts case %#", (node) => {
  validateRichDocument(documentOf(node));
});

describe("the whole document", () => {
  const refuse = (model: RichDocument) => expect(() => validateRichDocument(model));
  const plus = (model: RichDocument, ...blocks: BlockNode[]): RichDocument => ({
    ...model,
    doc: { ...model.doc, content: [...model.doc.content!, ...blocks] },
  });

  test("has at most 20,000 nodes, also when most of them are known to be fine", () => {
    const full = atTheLimits["20,000 nodes"];
    validateRichDocument(full);
    const [first, ...others] = full.doc.content!;
    const longer = loose({ ...first, content: [...first.content!, text("one more")] });
    refuse(documentOf(longer, ...others)).toThrow(unsupported);
  });

  test("is at most 32 levels deep, also where a known part moves further down", () => {
    const [known] = atTheLimits["nested as deep as a file can carry"].doc.content!;
    const deeper: BlockNode = { type: "blockquote", content: [known] };
    refuse(documentOf({ type: "blockquote", content: [deeper] })).toThrow(unsupported);
  });

  test("names the fault that comes first in the text", () => {
    const quote: BlockNode = { type: "blockquote", content: [heading(0)] };
    refuse(documentOf(quote, paragraph("\v"))).toThrow("Invalid heading.");
    refuse(documentOf(paragraph("\v"), quote)).toThrow("Invalid document text.");
  });

  test("measures its JSON to the byte", () => {
    const bytes = (model: unknown) => Buffer.byteLength(JSON.stringify(model));
    const filler = (length: number) => paragraph(`é€😀"\\\n${"a".repeat(length)}`);
    const fillers = Array.from({ length: 42 }, () => filler(99_000));
    const base = { ...plus(everything, ...fillers), extra: ["ü", undefined, { a: undefined }] };
    const missing = 4 * 1024 * 1024 - bytes(plus(base, filler(0)));
    validateRichDocument(plus(base, filler(missing)));
    refuse(plus(base, filler(missing + 1))).toThrow("Document model exceeds 4 MiB.");
  });

  test("carries at most 6 MiB of pictures", () => {
    const picture = withAttributes("image", { src: pngUrl(noisePng(1_500, 1_350)) });
    refuse(documentOf(picture, picture, picture, picture)).toThrow(
      "Document pictures exceed 6 MiB.",
    );
  });

  test("gives one key to one source", () => {
    const source = { key: "k", author: "a", year: "1", title: "t", publisher: "" };
    const cite = (attrs: typeof source) => paragraph({ type: "citation", attrs });
    validateRichDocument(documentOf(cite(source), cite({ ...source })));
    refuse(documentOf(cite(source), cite({ ...source, publisher: "p" }))).toThrow(
      "A citation identifier refers to different sources.",
    );
  });

  test("holds no character that its file can't", () => {
    const sentence = /^Text contains an invalid Unicode sequence/;
    refuse(documentOf(paragraph("a\uffff"))).toThrow(sentence);
    refuse({ ...documentOf(), title: "\ud800" }).toThrow(sentence);
  });

  test("contains no circle", () => {
    const attrs: Record<string, unknown> = {};
    attrs.self = attrs;
    refuse(documentOf(withAttributes("paragraph", attrs))).toThrow("circular reference");
    const quote: BlockNode = { type: "blockquote", content: [] };
    quote.content!.push(quote);
    refuse(documentOf(quote)).toThrow(unsupported);
  });
});

test("what it remembers never changes its answer", () => {
  const parts = [
    ...everything.doc.content!,
    ...atTheLimits["nested as deep as a file can carry"].doc.content!,
    ...Array<BlockNode>(9).fill(withAttributes("image", { src: pngUrl(noisePng(1_000, 900)) })),
    { type: "blockquote", content: atTheLimits["5,000 blocks"].doc.content } as BlockNode,
    heading(0),
    paragraph("\v"),
    paragraph({ type: "footnote", attrs: { text: "" } }),
  ];
  const part = fc.constantFrom(...parts);
  const block = fc.oneof(
    part,
    fc.array(part, { maxLength: 6 }).map((content): BlockNode => ({ type: "blockquote", content })),
  );
  const answer = (model: RichDocument) => {
    try {
      validateRichDocument(model);
      return "valid";
    } catch (error) {
      return (error as Error).message;
    }
  };
  fc.assert(
    fc.property(fc.array(block, { maxLength: 12 }), (blocks) => {
      const model = { ...documentOf(...blocks), review: everything.review };
      expect(answer(model)).toBe(answer(structuredClone(model)));
    }),
    { numRuns: 60 },
  );
});
