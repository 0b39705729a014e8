import { expect, test } from "vitest";
import type { DocumentModel } from "../../core/model/document-model";
import type { BlockNode, Mark, RichDocument } from "../../documents/model/rich-document";
import {
  documentOf,
  everything,
  heading,
  item,
  paragraph,
  styled,
  text,
} from "../../documents/testing/documents";
import { noisePng, pngUrl } from "../../documents/testing/pictures";
import { createPrintDocument, exportedHtml } from "./create-print-document";
import { printResourceAllowed } from "./resource-allowed";

/** What is printed, without the page around it and without styles that all have. */
function content(model: DocumentModel | RichDocument): string {
  const [, body = ""] = /<body>(?:<main[^>]*>)?(.*?)(?:<\/main>)?<\/body>/s.exec(
    createPrintDocument(model).html,
  )!;
  return body
    .replaceAll(/;?(?:line-height:1\.15;)?orphans:2;widows:2/g, "")
    .replaceAll(/ style=""| data-tamwick-line-rule="multiple"/g, "");
}

const bold: Mark = { type: "bold" };
const change = (type: "insertion" | "deletion", id = 1): Mark => ({
  type,
  attrs: { id, author: "Ada", date: "2024-05-31T09:00:00Z" },
});
const picture = pngUrl(noisePng(1_200, 800, 1));

test.each<[string, BlockNode, string]>([
  [
    "marks, the first one innermost",
    paragraph(text("a<b", bold, { type: "italic" })),
    "<p><em><strong>a&lt;b</strong></em></p>",
  ],
  [
    "links without their address",
    paragraph(text("here", { type: "link", attrs: { href: "https://example.org/" } })),
    `<p><span class="link">here</span></p>`,
  ],
  ["an empty paragraph with its line", paragraph(), "<p><br></p>"],
  [
    "an empty paragraph as high as its own font",
    { type: "paragraph", marks: [{ type: "textStyle", attrs: { fontSize: "20pt" } }] },
    `<p style="font-size:20pt"><br></p>`,
  ],
  ["the line behind a last line break", paragraph("a", { type: "hardBreak" }), "<p>a<br><br></p>"],
  ["the line behind a last line feed", paragraph("a\n"), "<p>a\n<br></p>"],
  [
    "program text that begins with an empty line",
    { type: "codeBlock", content: [text("\nx")] },
    "<pre>\n\nx</pre>",
  ],
  [
    "fonts whose names need quotes",
    paragraph(text("a", { type: "textStyle", attrs: { fontFamily: "Georgia" } })),
    `<p><span style="font-family:&quot;Georgia&quot;">a</span></p>`,
  ],
  [
    "large pictures in their proportions",
    { type: "image", attrs: { src: picture } },
    `<figure style="text-align:left"><img src="${picture}" alt="" style="width:600px;max-width:100%;height:auto;aspect-ratio:1200/800"></figure>`,
  ],
])("prints %s", (_, block, html) => {
  expect(content(documentOf(block))).toBe(html);
});

test("notes, contents and sources are numbered and listed", () => {
  const endnote = (note: string) => ({ type: "endnote", attrs: { text: note } }) as const;
  const cited = (key: string, publisher = "") =>
    ({
      type: "citation",
      attrs: { key, author: "Curie", year: "1911", title: key, publisher },
    }) as const;
  const html = content(
    documentOf(
      { type: "tableOfContents", attrs: { levels: 2 } },
      heading(1, "One"),
      heading(3, "Too deep"),
      heading(2, "Two"),
      paragraph("a", endnote("first\nline"), "b", endnote("second")),
      paragraph(cited("A"), cited("B", "Gauthier"), cited("A")),
      { type: "bibliography" },
    ),
  );
  for (const part of [
    `<h2>Contents</h2><p style="margin-left:0pt"><a href="#TamwickHeading1">One</a></p><p style="margin-left:14pt"><a href="#TamwickHeading3">Two</a></p></section>`,
    `id="TamwickHeading3">Two</h2>`,
    "a<sup>[1]</sup>b<sup>[2]</sup>",
    "<h2>References</h2><p>Curie (1911). A.</p><p>Curie (1911). B. Gauthier.</p></section>",
    `<section style="break-before:page"><h2>Notes</h2><p>1. first<br>line</p><p>2. second</p></section>`,
  ])
    expect(html).toContain(part);
});

test("a review display hides changes in notes, contents and sources, too", () => {
  const document: RichDocument = documentOf(
    { type: "tableOfContents", attrs: { levels: 1 } },
    heading(1, "kept", text(" added", change("insertion")), text(" struck", change("deletion", 2))),
    paragraph(
      { type: "footnote", attrs: { text: "struck note" }, marks: [change("deletion", 3)] },
      { type: "endnote", attrs: { text: "added note" }, marks: [change("insertion", 4)] },
    ),
  );
  const comments = [
    { id: 9, text: "Why?", author: "Grace", date: "2024-05-31T09:00:00Z", resolved: true },
  ];
  const shown = (display: "markup" | "final" | "original") =>
    content({ ...document, review: { display, comments } });
  expect(shown("final")).not.toMatch(/struck|<ins|Comments/);
  expect(shown("final").match(/kept added/g)).toHaveLength(2);
  expect(shown("original")).not.toMatch(/added|<del|Comments/);
  const markup = shown("markup");
  expect(markup).toContain(`<ins style="color:#167047"> added</ins>`);
  expect(markup).toContain("<h3>Grace — Resolved</h3><p>Why?</p>");
});

test("in columns an empty block carries each page break, before the mark of a list", () => {
  const broken = styled({ pageBreakBefore: true }, "new page");
  const document = documentOf(paragraph("a"), { type: "bulletList", content: [item(broken)] });
  const columns = content({ ...document, layout: { columns: 2, columnSeparator: true } });
  expect(columns).toMatch(
    /^<div style="column-count:2;column-gap:18pt;column-rule:0.5pt solid #000">/,
  );
  expect(columns).toContain(`</div><div class="page-break"></div><div style="column-count:2;`);
  expect(columns).toContain(`<ul><li><p>new page`);
  expect(content(document)).toContain(`break-before:page">new page`);
});

test("a document lays itself out, a text leaves it to the browser", () => {
  const scripts = [documentOf(paragraph("a")), { kind: "text", text: "a" }].map((model) => {
    const { paginated, html, pdfOptions } = createPrintDocument(model as DocumentModel);
    return [paginated, html.includes("<script"), pdfOptions.preferCSSPageSize ?? false];
  });
  expect(scripts).toEqual([
    [true, true, true],
    [false, false, false],
  ]);
});

test("headers can't end the style sheet, and their tabs are blanks", () => {
  const layout = { header: "Left\tRight</style>", pageNumbers: true, paper: "Statement" } as const;
  const document: RichDocument = { ...documentOf(paragraph()), layout };
  const paged = createPrintDocument(document).html;
  expect(paged).toContain(String.raw`content:"Left Right\3c /style>"`);
  expect(paged.match(/<\/style>/g)).toHaveLength(1);
  expect(paged).toContain(`" " counter(page) " / " counter(pages)`);

  const { pdfOptions } = createPrintDocument(document, { paginate: false });
  expect(pdfOptions.headerTemplate).toContain("Left\tRight&lt;/style&gt;</div>");
  expect(pdfOptions.pageSize).toEqual({ width: 5.5, height: 8.5 });
});

test("an exported document stands alone", () => {
  const html = exportedHtml(everything);
  expect(html).not.toMatch(/<script|@font-face|script-src|Tamwick Liberation/);
  expect(html).toContain(`body{font-family:"Calibri";font-size:11pt;`);
  expect(html).toContain("<h2>Footnotes</h2><p>[1] A footnote.<br>Its second line.</p>");
});

test("a long title is whole in the page", () => {
  const title = "Title & ".repeat(40);
  const printed = createPrintDocument({ kind: "text", text: "" }, { title });
  expect(printed.html).toContain(`<title>${title.replaceAll("&", "&amp;")}</title>`);
  expect(printed.title).toHaveLength(200);
});

test.each<[string, unknown]>([
  ["Invalid text document.", { kind: "text", text: "a\0b" }],
  ["Invalid text document.", { kind: "text", text: "ü".repeat(2 * 1024 * 1024 + 1) }],
  [
    "Print output is too large. Choose a smaller selection.",
    { kind: "text", text: "'".repeat(3 * 1024 * 1024) },
  ],
  ["Choose a document or workbook to print.", { kind: "picture" }],
])("refuses with “%s”", (sentence, model) => {
  expect(() => createPrintDocument(model as DocumentModel)).toThrow(sentence);
});

test("a print window loads its own addresses and pictures in the page", () => {
  const allowed = (url: string, runtime?: string) =>
    printResourceAllowed(url, "p/source.html", "p/preview.pdf", runtime, ["p/fonts/a.ttf"]);
  expect(
    ["p/source.html", "p/fonts/a.ttf", "data:image/png;base64,AA"].every((url) => allowed(url)),
  ).toBe(true);
  expect(
    ["p/paged.js", "p/source.html?x", "data:text/html,x", "https://example.org/"].some((url) =>
      allowed(url),
    ),
  ).toBe(false);
  expect(allowed("p/paged.js", "p/paged.js")).toBe(true);
});
