import { describe, expect, test } from "vitest";
import { contentTypeLookup } from "../../core/office/content-types";
import type { OfficeFiles } from "../../core/office/office-files";
import { parseOfficeXml } from "../../core/office/office-xml";
import { partText } from "../../core/office/testing/package-of";
import { parseLargeXml } from "../../core/office/xml/bounded-xml";
import { validateOfficeArchive } from "../../core/office/zip/read-archive";
import type { BlockNode, Mark, RichDocument } from "../model/rich-document";
import {
  atTheLimits,
  cell,
  documentOf,
  everything,
  heading,
  item,
  paragraph,
  row,
  styled,
  text,
} from "../testing/documents";
import { noisePng, pngUrl, smallPng } from "../testing/pictures";
import { readRichDocument } from "./read-document";
import { writeRichDocument } from "./write-document";

async function written(model: RichDocument): Promise<OfficeFiles> {
  return validateOfficeArchive(await writeRichDocument(model));
}

/** The markup of the blocks, without the blanks that `xml:space` protects. */
async function body(...blocks: BlockNode[]): Promise<string> {
  const document = partText(await written(documentOf(...blocks)), "word/document.xml");
  return /<w:body>(.*)<w:sectPr>/s.exec(document)![1].replaceAll(' xml:space="preserve"', "");
}

const spacing = `<w:spacing w:before="0" w:after="120"/>`;
const run = (content: string) => `<w:r><w:t>${content}</w:t></w:r>`;

test.each<[string, BlockNode, string]>([
  ["an empty paragraph", { type: "paragraph" }, `<w:p><w:pPr>${spacing}</w:pPr></w:p>`],
  [
    "tabs and line ends",
    paragraph("a\tb\nc"),
    `<w:r><w:t>a</w:t><w:tab/><w:t>b</w:t><w:br/><w:t>c</w:t></w:r>`,
  ],
  [
    "a hanging indentation over that of the quote",
    { type: "blockquote", content: [styled({ indentFirst: -18 }, "a")] },
    `<w:ind w:left="0" w:right="0" w:hanging="360"/>`,
  ],
  [
    "pagination that is switched off",
    styled({ keepNext: true, widowControl: false }, "a"),
    `<w:keepNext/><w:widowControl w:val="0"/>`,
  ],
  ["a page break", { type: "pageBreak" }, `<w:p><w:r><w:br w:type="page"/></w:r></w:p>`],
])("%s", async (_, block, markup) => {
  expect(await body(block)).toContain(markup);
});

test("no heading stands alone at the foot of a page", async () => {
  const styles = partText(await written(documentOf(heading(1, "a"))), "word/styles.xml");
  expect(styles.match(/<w:keepNext\/><w:outlineLvl w:val="[0-5]"\/>/g)).toHaveLength(6);
});

test.each<[string, Mark[], string]>([
  [
    "points and pixels",
    [{ type: "textStyle", attrs: { fontSize: "14px" } }],
    `<w:sz w:val="21"/><w:szCs w:val="21"/>`,
  ],
  [
    "an automatic colour beside another",
    [{ type: "textStyle", attrs: { color: "#C00000", colorAutomatic: true } }],
    `<w:color w:val="auto"/>`,
  ],
  [
    "a font after code",
    [{ type: "code" }, { type: "textStyle", attrs: { fontFamily: "Arial" } }],
    `<w:rFonts w:ascii="Arial" w:hAnsi="Arial" w:eastAsia="Arial" w:cs="Arial"/>`,
  ],
  [
    "ligatures last",
    [{ type: "textStyle", attrs: { ligatures: "all" } }, { type: "superscript" }],
    `<w:vertAlign w:val="superscript"/><w14:ligatures w14:val="all"/>`,
  ],
])("a run with %s", async (_, marks, format) => {
  expect(await body(paragraph(text("a", ...marks)))).toContain(`<w:rPr>${format}</w:rPr>`);
});

describe("lists", () => {
  const number = (list: number, level = 0) =>
    `<w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="${list}"/></w:numPr>`;

  test("only the first paragraph of an item has the number", async () => {
    const list: BlockNode = {
      type: "orderedList",
      content: [item(paragraph("a"), paragraph("b")), item(heading(2, "c"))],
    };
    expect(await body(list)).toBe(
      `<w:p><w:pPr>${number(1)}${spacing}</w:pPr>${run("a")}</w:p>` +
        `<w:p><w:pPr>${spacing}<w:ind w:left="720" w:firstLine="0"/></w:pPr>${run("b")}</w:p>` +
        `<w:p><w:pPr><w:pStyle w:val="Heading2"/>${number(1)}${spacing}</w:pPr>` +
        `<w:bookmarkStart w:id="1" w:name="TamwickHeading1"/>${run("c")}<w:bookmarkEnd w:id="1"/></w:p>`,
    );
  });

  test("an item that begins with something else gets a paragraph for its number", async () => {
    const inner: BlockNode = { type: "bulletList", content: [item(paragraph("a"))] };
    expect(await body({ type: "bulletList", content: [item(inner)] })).toBe(
      `<w:p><w:pPr>${number(1)}</w:pPr></w:p>` +
        `<w:p><w:pPr>${number(2, 1)}${spacing}</w:pPr>${run("a")}</w:p>`,
    );
  });

  test("a numbered list stays one behind a remark, unless it begins anew", async () => {
    const list = (start: number): BlockNode => ({
      type: "orderedList",
      attrs: { start },
      content: [item(paragraph("a")), item(paragraph("b"))],
    });
    const bullets: BlockNode = { type: "bulletList", content: [item(paragraph("c"))] };
    const text = await body(list(1), paragraph("remark"), list(3), bullets, list(1), list(2));
    const ids = Array.from(text.matchAll(/<w:numId w:val="(\d)"/g), ([, id]) => Number(id));
    expect(ids).toEqual([1, 1, 1, 1, 2, 3, 3, 4, 4]);
  });

  test("in a quote, items stand to the right of its line", async () => {
    const list: BlockNode = { type: "bulletList", content: [item(paragraph("a"))] };
    expect(await body({ type: "blockquote", content: [list] })).toContain(
      `<w:ind w:left="1080" w:hanging="360"/>`,
    );
  });

  test("thousands of them fit the file", async () => {
    const lists = Array.from({ length: 5_000 }, (_, i): BlockNode => {
      return {
        type: "orderedList",
        attrs: { start: 2 * i + 1 },
        content: [item({ type: "paragraph" })],
      };
    });
    expect((await written(documentOf(...lists))).has("word/numbering.xml")).toBe(true);
  });
});

describe("tables", () => {
  test("every cell ends with a paragraph, and covered cells are empty", async () => {
    const inner: BlockNode = { type: "table", content: [row(cell("a"))] };
    const table: BlockNode = {
      type: "table",
      attrs: { wordTableGrid: [1000, 2000] },
      content: [
        row({ type: "tableHeader", attrs: { rowspan: 2 }, content: [inner] }, cell("b")),
        row(cell("c")),
      ],
    };
    const markup = await body(table, table);
    expect(markup).toContain(
      `<w:tblGrid><w:gridCol w:w="1000"/><w:gridCol w:w="2000"/></w:tblGrid>`,
    );
    expect(markup).toContain(`</w:tbl><w:p/></w:tc>`);
    expect(markup).toContain(
      `<w:tc><w:tcPr><w:tcW w:w="1000" w:type="dxa"/><w:vMerge w:val="continue"/></w:tcPr><w:p/></w:tc>`,
    );
    expect(markup).not.toContain("<w:tblHeader/>"); // not all of its cells are headers
    expect(markup).not.toContain("</w:tbl><w:tbl>"); // Word would join them
  });

  test("without widths of its own, a table shares the page among its columns", async () => {
    const markup = await body({ type: "table", content: [row(cell("a"), cell("b"))] });
    expect(markup).toContain(`<w:gridCol w:w="4680"/><w:gridCol w:w="4680"/>`);
    expect(markup).not.toContain("<w:tcW");
  });
});

test.each([
  [{}, "5715000x3810000"], // no wider than 600 pixels
  [{ width: 300 }, "2857500x7620000"], // the height is the picture's own
  [{ width: 1200, height: 400 }, "5715000x1905000"],
])("a picture of 1200 by 800 with %j", async (attrs, extent) => {
  const src = pngUrl(noisePng(1200, 800, 1));
  const markup = await body({ type: "image", attrs: { src, ...attrs } });
  expect(markup).toContain(`<wp:extent cx="${extent.replace("x", `" cy="`)}"/>`);
});

test("pictures fit their cell and their page, as they do in the window", async () => {
  const picture = (width: number, height: number): BlockNode => ({
    type: "image",
    attrs: { src: smallPng, width, height },
  });
  const inCell: BlockNode = {
    type: "table",
    attrs: { wordTableMargins: { left: 5, right: 5 } },
    content: [row({ type: "tableCell", content: [picture(600, 300)] }, cell("b"))],
  };
  const markup = await body(inCell, picture(500, 1664));
  const sizes = [...markup.matchAll(/<wp:extent cx="(\d+)" cy="(\d+)"/g)];
  expect(sizes.map(([, ...size]) => size.map((emu) => Math.round(Number(emu) / 9525)))).toEqual([
    [299, 149], // half of the page without the margins
    [250, 832],
  ]);
});

test("pictures have ids of their own, also when they are alike", async () => {
  const picture: BlockNode = { type: "image", attrs: { src: smallPng } };
  const ids = (await body(picture, picture)).matchAll(/<wp:docPr id="(\d+)"/g);
  expect([...ids].map(([, id]) => id)).toEqual(["1", "2"]);
});

describe("comments", () => {
  const date = "2024-05-31T09:00:00Z";
  const commented = (id: number): Mark => ({ type: "comment", attrs: { id } });
  const comment = { text: "why?", author: "Ada", date, resolved: false };
  const model: RichDocument = {
    ...documentOf(paragraph(text("a", commented(26)), "b", text("c", commented(26)), "d")),
    review: {
      comments: [
        { ...comment, id: 26, durableId: "0000001b" },
        { ...comment, id: 27, parentId: 26, resolved: true },
      ],
    },
  };

  test("a reply spans the text of the comment that it answers", async () => {
    const markup = partText(await written(model), "word/document.xml");
    const places = markup.matchAll(/<w:comment(\w+) w:id="(\d+)"|<w:t [^>]*>(\w)/g);
    expect([...places].map(([, place = "", id = "", text = ""]) => place + id + text)).toEqual([
      ...["RangeStart26", "RangeStart27", "a", "b", "c"],
      ...["RangeEnd26", "Reference26", "RangeEnd27", "Reference27", "d"],
    ]);
  });

  test("replies, resolution and lasting ids stand in parts of their own", async () => {
    const files = await written(model);
    expect(partText(files, "word/commentsExtended.xml")).toContain(
      `<w15:commentEx w15:paraId="0000001A" w15:done="0"/>` +
        `<w15:commentEx w15:paraId="0000001B" w15:paraIdParent="0000001A" w15:done="1"/>`,
    );
    // The second can't have its own number: the first one took it.
    expect(partText(files, "word/commentsIds.xml")).toMatch(/"0000001B"\/>.*"0000001C"\/>/);
    expect(partText(files, "word/commentsExtensible.xml")).toContain(`w16cex:dateUtc="${date}"`);
  });
});

test("the same document at the same time gives the same file", async () => {
  const now = new Date(2024, 4, 31, 9);
  const [first, second] = [everything, structuredClone(everything)].map((model) =>
    writeRichDocument(model, { now }),
  );
  expect(Buffer.compare(await first, await second)).toBe(0);
});

test.each([["everything", everything] as const, ...Object.entries(atTheLimits)])(
  "%s opens as it was, and its package is sound",
  async (_, model) => {
    const bytes = await writeRichDocument(model);
    expect(readRichDocument(bytes)).toMatchObject({
      model,
      editable: true,
      preserveArchive: false,
    });

    const files = validateOfficeArchive(bytes);
    const typeOf = contentTypeLookup(parseOfficeXml(files.get("[Content_Types].xml")));
    const relationships = /Target="(?!https|mailto)([^"]*)"/g;
    for (const [name, bytes] of files) {
      if (/\.(xml|rels)$/.test(name)) parseLargeXml(bytes, name);
      if (name !== "[Content_Types].xml") expect(typeOf(name)).toBeDefined();
      const folder = name.replace(/_rels\/[^/]*$/, "");
      if (name.endsWith(".rels"))
        for (const [, target] of partText(files, name).matchAll(relationships))
          expect(files.has(target.startsWith("../") ? target.slice(3) : folder + target)).toBe(
            true,
          );
    }
  },
);

test("control characters in links and titles don't keep a document from being saved", async () => {
  const link: Mark = { type: "link", attrs: { href: "https://example.org/\u0001a" } };
  const model = { ...documentOf(paragraph(text("a", link))), title: "a\u0001b" };
  const bytes = await writeRichDocument(model);
  expect(readRichDocument(bytes).model).toMatchObject(model);
  const files = validateOfficeArchive(bytes);
  expect(partText(files, "word/_rels/document.xml.rels")).toContain("https://example.org/%01a");
});

test("a document that would not open again is not written", async () => {
  const model = documentOf(...Array.from({ length: 40 }, () => paragraph("&".repeat(50_000))));
  await expect(writeRichDocument(model)).rejects.toThrow("Office file exceeds the editing limits");
});
