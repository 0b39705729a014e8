// Hand-written documents for the tests of everything that reads, writes, shows or
// changes documents, and short ways to write more of them.

import type { DocumentComment } from "../model/review-state";
import type {
  BlockNode,
  CellNode,
  InlineNode,
  ListItemNode,
  Mark,
  ParagraphAttributes,
  ParagraphNode,
  RichDocument,
  TableRowNode,
  TextNode,
} from "../model/rich-document";
import { smallJpeg, smallPng } from "./pictures";

// ── Short ways to write ──────────────────────────────────────────────────────

export function text(value: string, ...marks: Mark[]): TextNode {
  return marks.length > 0 ? { type: "text", text: value, marks } : { type: "text", text: value };
}

const inline = (content: (InlineNode | string)[]) =>
  content.map((node) => (typeof node === "string" ? text(node) : node));

export function paragraph(...content: (InlineNode | string)[]): ParagraphNode {
  return { type: "paragraph", content: inline(content) };
}

export function styled(
  attrs: ParagraphAttributes,
  ...content: (InlineNode | string)[]
): ParagraphNode {
  return { type: "paragraph", attrs, content: inline(content) };
}

export function heading(level: number, ...content: (InlineNode | string)[]): BlockNode {
  return { type: "heading", attrs: { level }, content: inline(content) };
}

export function item(...content: BlockNode[]): ListItemNode {
  return { type: "listItem", content };
}

export function cell(value: string, attrs?: CellNode["attrs"]): CellNode {
  return { type: "tableCell", ...(attrs ? { attrs } : {}), content: [paragraph(value)] };
}

export function row(...content: CellNode[]): TableRowNode {
  return { type: "tableRow", content };
}

export function documentOf(...content: BlockNode[]): RichDocument {
  return { kind: "document", doc: { type: "doc", content } };
}

// ── One of everything ────────────────────────────────────────────────────────

const date = "2024-05-31T09:00:00Z";
const inserted: Mark = { type: "insertion", attrs: { id: 11, author: "Ada Lovelace", date } };
const deleted: Mark = { type: "deletion", attrs: { id: 12, author: "Ada Lovelace", date } };
const commented = (id: number): Mark => ({ type: "comment", attrs: { id } });

const comments: DocumentComment[] = [
  {
    id: 1,
    text: "Is this right?\nsource\none\ntwo",
    author: "Grace Hopper",
    date,
    resolved: false,
    durableId: "1A2B3C4D",
    dateUtc: "2024-05-31T07:00:00Z",
    initials: "GH",
    body: {
      type: "doc",
      content: [
        {
          type: "paragraph",
          content: [
            { type: "text", text: "Is this " },
            { type: "text", text: "right?", marks: [{ type: "bold" }] },
            { type: "hardBreak" },
            {
              type: "text",
              text: "source",
              marks: [{ type: "link", attrs: { href: "https://example.org/" } }],
            },
          ],
        },
        {
          type: "orderedList",
          attrs: { start: 3 },
          content: [
            {
              type: "listItem",
              content: [
                { type: "paragraph", content: [{ type: "text", text: "one" }] },
                {
                  type: "bulletList",
                  content: [
                    {
                      type: "listItem",
                      content: [{ type: "paragraph", content: [{ type: "text", text: "two" }] }],
                    },
                  ],
                },
              ],
            },
          ],
        },
      ],
    },
  },
  { id: 2, text: "It is.", author: "Ada Lovelace", date, resolved: false, parentId: 1 },
  { id: 3, text: "Done\n\nlast week", author: "Ada Lovelace", date, resolved: true },
];

const curie = {
  key: "curie",
  author: "Curie",
  year: "1911",
  title: "Radioactivity",
  publisher: "Gauthier",
};
const noether = {
  key: "noether",
  author: "Noether",
  year: "1918",
  title: "Invariants",
  publisher: "",
};

/** Every node type, every mark type and every attribute at least once. */
export const everything: RichDocument = {
  kind: "document",
  title: "Everything at once",
  layout: {
    paper: "A4",
    landscape: false,
    top: 0.8,
    right: 1,
    bottom: 0.8,
    left: 1.25,
    header: "Quarterly report",
    footer: "Confidential & internal",
    pageNumbers: true,
    columns: 2,
    columnGap: 0.5,
    columnSeparator: true,
    defaultFont: "Calibri",
    defaultSize: 11,
    defaultLigatures: "standard",
  },
  review: {
    enabled: true,
    author: "Ada Lovelace",
    display: "markup",
    comments,
    commentFormatting: [
      { type: "italic" },
      { type: "textStyle", attrs: { fontFamily: "Arial", fontSize: "10pt" } },
    ],
  },
  doc: {
    type: "doc",
    content: [
      { type: "tableOfContents", attrs: { levels: 3 } },
      heading(1, "Marks & <markup>"),
      paragraph(
        text("bold", { type: "bold" }),
        text(" italic", { type: "italic" }),
        text(" both", { type: "bold" }, { type: "italic" }),
        text(" underlined", { type: "underline" }),
        text(" struck", { type: "strike" }),
        text(" x"),
        text("2", { type: "superscript" }),
        text(" H"),
        text("2", { type: "subscript" }),
        text("O "),
        text("const x = 1;", { type: "code" }),
      ),
      paragraph(
        text("coloured", {
          type: "textStyle",
          attrs: {
            color: "#C00000",
            backgroundColor: "#ffff00",
            fontFamily: "Georgia",
            fontSize: "10.5pt",
            ligatures: "all",
          },
        }),
        text(" automatic", {
          type: "textStyle",
          attrs: { colorAutomatic: true, fontSize: "16px" },
        }),
        " ",
        text("a link", {
          type: "link",
          attrs: { href: "https://example.org/page?a=1&b=2#part" },
        }),
        text(" or a letter", { type: "link", attrs: { href: "mailto:ada@example.org" } }),
      ),
      paragraph(
        "Text with a tab\tand a break",
        { type: "hardBreak" },
        "  blanks at both ends  ",
        { type: "footnote", attrs: { text: "A footnote.\nIts second line." } },
        { type: "endnote", attrs: { text: "An endnote & more." } },
        { type: "citation", attrs: curie },
        { type: "citation", attrs: noether },
        { type: "citation", attrs: curie },
      ),
      heading(2, "Review"),
      paragraph(
        text("Commented ", commented(1)),
        text("twice", commented(1), commented(3)),
        text(" and once", commented(3)),
        text(" inserted", inserted),
        text(" deleted", deleted),
        text(" inserted", inserted, { type: "bold" }),
      ),
      heading(2, "Paragraphs"),
      styled({ textAlign: "center", lineHeight: 1.5, spaceBefore: 6, spaceAfter: 12 }, "centred"),
      styled({ textAlign: "right", lineRule: "exact", lineSpacing: 14 }, "to the right"),
      styled({ textAlign: "justify", lineRule: "atLeast", lineSpacing: 20 }, "justified"),
      styled({ indentLeft: 36, indentRight: 18, indentFirst: -18 }, "hanging"),
      styled(
        { keepNext: true, keepLines: true, widowControl: false, pageBreakBefore: true },
        "kept together",
      ),
      { type: "codeBlock", content: [text("if (a < b)"), { type: "hardBreak" }, text("  go();")] },
      { type: "blockquote", content: [paragraph("quoted"), { type: "horizontalRule" }] },
      heading(2, "Lists"),
      {
        type: "bulletList",
        content: [
          item(paragraph("a bullet"), paragraph("its second paragraph")),
          item(paragraph("with a list in it"), {
            type: "orderedList",
            attrs: { start: 4 },
            content: [item(paragraph("four")), item(paragraph("five"))],
          }),
          item({ type: "image", attrs: { src: smallPng } }),
        ],
      },
      heading(2, "Tables"),
      {
        type: "table",
        attrs: {
          wordTableGrid: [2000, 3000, 4000],
          wordTableWidth: { kind: "auto", value: 0 },
          wordTableBorderMode: "single-black",
          wordTableAutoFit: false,
          wordTableMargins: { top: 1, left: 5.4, right: 5.4 },
        },
        content: [
          row(
            { type: "tableHeader", content: [paragraph("A")] },
            { type: "tableHeader", attrs: { colspan: 2 }, content: [paragraph("B and C")] },
          ),
          row(cell("A2 and A3", { rowspan: 2 }), cell("B2"), cell("C2")),
          row(cell("B3", { wordCellMargins: { left: 10 } }), cell("C3")),
        ],
      },
      { type: "table", content: [row({ type: "tableCell" }, cell("beside an empty cell"))] },
      { type: "pageBreak" },
      heading(1, "Pictures"),
      {
        type: "image",
        attrs: { src: smallPng, alt: "Red & blue", width: 200, height: 100, textAlign: "center" },
      },
      { type: "image", attrs: { src: smallJpeg } },
      { type: "bibliography" },
      { type: "paragraph" },
    ],
  },
};

// ── At the limits ────────────────────────────────────────────────────────────

const repeated = <Item>(count: number, make: (index: number) => Item): Item[] =>
  Array.from({ length: count }, (_, index) => make(index));

function nestedQuotes(depth: number): BlockNode {
  return depth === 0
    ? paragraph("deep")
    : { type: "blockquote", content: [nestedQuotes(depth - 1)] };
}

function nestedLists(depth: number): BlockNode {
  const inner = depth > 1 ? [nestedLists(depth - 1)] : [];
  return { type: "bulletList", content: [item(paragraph(`level ${depth}`), ...inner)] };
}

/** Each is valid, and one step further it would not be. */
export const atTheLimits: Record<string, RichDocument> = {
  "20,000 nodes": documentOf(
    ...repeated(4_999, (i) => paragraph(`${i}`, text("b", { type: "bold" }), "c")),
    paragraph("the last", { type: "hardBreak" }),
  ),
  "5,000 blocks": documentOf(...repeated(5_000, (i) => paragraph(`${i}`))),
  "nested as deep as a file can carry": documentOf(nestedQuotes(29)),
  "lists in lists": documentOf(nestedLists(14)),
  "a run of 100,000 characters": documentOf(paragraph("0123456789".repeat(10_000))),
  "50 columns": documentOf({
    type: "table",
    attrs: { wordTableGrid: repeated(50, () => 576) },
    content: [row(...repeated(50, (i) => cell(`${i}`))), row(cell("all", { colspan: 50 }))],
  }),
  "5,000 rows": documentOf({
    type: "table",
    content: repeated(5_000, () => row({ type: "tableCell" })),
  }),
  "the longest note, description and link": documentOf(
    paragraph(
      { type: "footnote", attrs: { text: "n".repeat(10_000) } },
      text("link", {
        type: "link",
        attrs: { href: `https://example.org/${"a".repeat(1_980)}` },
      }),
    ),
    { type: "image", attrs: { src: smallPng, alt: "d".repeat(1_000), width: 8_000 } },
  ),
  "1,000 comments": {
    ...documentOf(...repeated(1_000, (i) => paragraph(text(`${i}`, commented(i + 1))))),
    review: {
      comments: repeated(1_000, (i) => ({
        id: i + 1,
        text: `About ${i}`,
        author: "Ada Lovelace",
        date,
        resolved: i % 2 === 0,
      })),
    },
  },
};
