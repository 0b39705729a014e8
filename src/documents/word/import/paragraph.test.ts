import { describe, expect, test } from "vitest";
import type { InlineNode } from "../../model/rich-document";
import { p, phrases, r, readWord, w, type WordParts } from "./testing/read-word";

const inline = (content: string, parts?: WordParts) =>
  (readWord(p(content), parts).blocks[0].content ?? []) as InlineNode[];
const run = (content: string) => `<w:r>${content}</w:r>`;

/** The marks of each text besides its font. */
const annotations = (nodes: readonly InlineNode[]) =>
  nodes.map(({ marks = [] }) => marks.filter(({ type }) => type !== "textStyle"));

test("every text of the file is a text of its own, with what stands for a letter", () => {
  const pieces = `<w:t>a</w:t><w:t>b</w:t><w:t/><w:tab/><w:softHyphen/><w:noBreakHyphen/><w:br/><w:cr/>`;
  const nodes = inline(run(pieces) + w("bookmarkStart") + r("c\nd"));
  expect(nodes.map((node) => node.text ?? node.type)).toEqual([
    ...["a", "b", "\t", "\u00ad", "\u2011", "hardBreak", "hardBreak", "c d"],
  ]);
});

describe("a link", () => {
  const link = (attributes: string) => `<w:hyperlink ${attributes}>${r("a")}</w:hyperlink>`;
  const to = (target: string) => ({ links: { a: ["hyperlink", target] as [string, string] } });

  test.each([
    ["https://Example.org", `r:id="a"`, "https://example.org/"],
    ["mailto:ada@example.org", `r:id="a"`, "mailto:ada@example.org"],
    // Word keeps the place within the page apart.
    ["https://example.org/page", `r:id="a" w:anchor="place"`, "https://example.org/page#place"],
  ])("to %s with %s", (target, attributes, href) => {
    const { blocks, issues } = readWord(p(link(attributes)), to(target));
    expect(issues).toEqual([]);
    expect(annotations(blocks[0].content as InlineNode[])).toEqual([
      [{ type: "link", attrs: { href } }],
    ]);
  });

  test.each([
    "http://example.org/",
    "https://ada:secret@example.org/",
    "file:///etc/passwd",
    "page",
  ])("to %s is only text", (target) => {
    const { blocks, issues } = readWord(p(link(`r:id="a"`)), to(target));
    expect(issues).toEqual(["internal or unsupported links"]);
    expect(annotations(blocks[0].content as InlineNode[])).toEqual([[]]);
  });
});

describe("a tracked change", () => {
  test("what it lacks has defaults, and the model has a review", () => {
    const { blocks, issues, review } = readWord(
      p(
        `<w:ins w:id="0" w:date="0-00-00T00:00:00Z">${r("a")}</w:ins>` +
          `<w:del w:id="1" w:author="Ada" w:date="2024-05-31T09:00:00">${run("<w:delText>b</w:delText>")}</w:del>`,
      ),
    );
    expect(issues).toEqual([]);
    expect(annotations(blocks[0].content as InlineNode[])).toEqual([
      [{ type: "insertion", attrs: { id: 1, author: "User", date: "1970-01-01T00:00:00Z" } }],
      [{ type: "deletion", attrs: { id: 2, author: "Ada", date: "2024-05-31T09:00:00Z" } }],
    ]);
    expect(review).toMatchObject({ enabled: false, comments: [] });
  });
});

test("tracked changes of one id can be accepted one by one", () => {
  const change = `<w:ins w:id="7">${r("a")}</w:ins>`;
  const marks = annotations(inline(change.repeat(3))).flat() as { attrs: { id: number } }[];
  expect(marks[0].attrs.id).toBe(8);
  expect(new Set(marks.map(({ attrs }) => attrs.id)).size).toBe(3);
});

describe("comments", () => {
  const comment = (id: number) =>
    `<w:comment w:id="${id}" w:author="Ada">${p(r("why?"))}</w:comment>`;
  const mark = (name: string, id: number) => `<w:${name} w:id="${id}"/>`;
  const start = (id: number) => mark("commentRangeStart", id);
  const end = (id: number) => mark("commentRangeEnd", id) + run(mark("commentReference", id));
  const comments = comment(0) + comment(1);

  test("cover the text between their ends, over paragraphs and table cells", () => {
    const table = `<w:tbl><w:tblGrid><w:gridCol w:w="9"/></w:tblGrid><w:tr><w:tc>${p(start(1) + r("b"))}</w:tc></w:tr></w:tbl>`;
    const body = p(start(0) + r("a")) + table + p(r("c") + end(0) + end(1) + r("d"));
    const { doc, issues } = readWord(body, { comments });
    expect(issues).toEqual([]);
    const found = [...JSON.stringify(doc).matchAll(/"text":"(\w)"|"comment","attrs":{"id":(\d)/g)];
    expect(found.map(([, text, id]) => text ?? id).join("")).toBe("a1b12c12d");
  });

  test.each([
    ["missing comment content", p(start(7) + r("a")), ""],
    ["unclosed comment anchors", p(start(0) + r("a")), comments],
    ["comments without commented text", p(r("a") + run(mark("commentReference", 0))), comments],
    ["comments without commented text", p(r("a") + start(1) + end(1)), comments],
  ])("%s", (phrase, body, comments) => {
    expect(phrases(body, { comments })).toEqual([phrase]);
  });

  test("can't fill the memory with marks", () => {
    const ids = Array.from({ length: 2_000 }, (_, id) => id);
    const body = p(ids.map(start).join("") + r("a").repeat(1_000));
    const { doc, issues } = readWord(body, { comments: ids.map(comment).join("") });
    expect(issues).toEqual(["too many overlapping comments", "unclosed comment anchors"]);
    expect(doc.content![0].content!.at(-1)!.marks).toHaveLength(1);
  });
});

test("a paragraph without text looks like its mark, which keeps no file read-only", () => {
  const mark = `<w:rPr>${w("sz", 40)}${w("caps")}</w:rPr>`;
  const { blocks, issues } = readWord(p("", mark) + p() + p(r("a"), mark));
  expect(issues).toEqual([]);
  expect(blocks.map(({ marks }) => marks?.[0].attrs)).toEqual([
    { fontFamily: "Arial", fontSize: "20pt" },
    { fontFamily: "Arial", fontSize: "12pt" },
    undefined,
  ]);
});

test("a paragraph with nothing but a page break is a page break", () => {
  const { blocks, issues } = readWord(p(run(`<w:br w:type="page"/>`)));
  expect([blocks, issues]).toEqual([[{ type: "pageBreak" }], []]);
});

const note = `<w:footnote w:id="1">${p(r("a"))}</w:footnote>`;
const reference = run(`<w:footnoteReference w:id="1"/>`);
const mark = (content: string) => `<w:rPr>${content}</w:rPr>`;

test.each([
  ["embedded document objects", p("<x:object/>")],
  ["embedded document objects", p(run("<x:object/>"))],
  ["document fields, comments, or revisions: fldSimple", p(w("fldSimple"))],
  ["inline content: sym", p(run(w("sym")))],
  ["inline content: delText", p(run("<w:delText>a</w:delText>"))],
  ["column breaks", p(run(`<w:br w:type="column"/>`))],
  ["page breaks inside a paragraph", p(r("a") + run(`<w:br w:type="page"/>`))],
  ["page breaks inside a paragraph", p(run(`<w:br w:type="page"/>`.repeat(2)))], // an empty page
  ["complex links", p(`<w:hyperlink r:id="a">${w("fldSimple")}</w:hyperlink>`)],
  ["complex links", p(`<w:hyperlink r:id="a" w:tooltip="a tip">${r("a")}</w:hyperlink>`)],
  ["complex tracked revisions", p(`<w:ins>${w("fldSimple")}</w:ins>`)],
  ["complex tracked revisions", p(`<w:del>${run("<w:br/>")}</w:del>`)],
  ["complex tracked revisions", p(r("a"), mark(w("ins")))], // two paragraphs that were one
  ["text formatting: vanish", p(r("a"), mark(w("vanish")))], // shown in one line with the next
  ["note references inside review annotations or links", p(`<w:ins>${reference}</w:ins>`), note],
])("%s", (phrase, body, footnotes = "") => {
  const links: WordParts["links"] = { a: ["hyperlink", "https://example.org/"] };
  expect(phrases(body, { links, footnotes })).toEqual([phrase]);
});
