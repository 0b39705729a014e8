import { expect, test } from "vitest";
import { validateOfficeArchive } from "../../../core/office/zip/read-archive";
import { writeOfficeArchive } from "../../../core/office/zip/write-archive";
import { sameDocument } from "../../model/canonical";
import type { DocumentComment } from "../../model/review-state";
import type {
  BlockNode,
  InlineNode,
  ListItemNode,
  Mark,
  RichDocument,
  TableNode,
} from "../../model/rich-document";
import { cell, heading, item, paragraph, row, text } from "../../testing/documents";
import { smallPng } from "../../testing/pictures";
import { documentStatePart } from "../../../core/office/state-part";
import { importWordDocument } from "../import/import-document";
import { p, r, w, wordPackage } from "../import/testing/read-word";
import { readRichDocument } from "../read-document";
import { saveOverImport } from "../save-over-import";

/** Much of this is in no model: styles, languages, fonts of other scripts, bullets, bookmarks. */
const lang = `<w:lang w:val="sv-SE"/>`;
const level = (format: string, sign: string) =>
  `<w:lvl w:ilvl="0">${w("start", 1)}${w("numFmt", format)}${w("lvlText", sign)}<w:rPr><w:color w:val="FF0000"/></w:rPr></w:lvl>`;
const listed = (words: string, list: number) =>
  p(r(words, lang), w("pStyle", "Item") + `<w:numPr>${w("ilvl", 0)}${w("numId", list)}</w:numPr>`);
const table = `<w:tbl><w:tblPr><w:tblW w:w="0" w:type="auto"/></w:tblPr><w:tblGrid><w:gridCol w:w="3000"/></w:tblGrid><w:tr><w:tc>${p(r("in a cell", lang))}</w:tc></w:tr></w:tbl>`;
const elements = [
  p(r("Title"), w("pStyle", "Title1")),
  p(
    `<w:bookmarkStart w:id="7" w:name="here"/>` + r("One ", lang) + r("two", w("b") + lang),
    w("pStyle", "Body"),
  ),
  listed("red", 1),
  listed("green", 1),
  p("", `<w:rPr>${w("sz", 60)}</w:rPr>`),
  listed("first", 2),
  table,
  p(r("End", lang), w("pStyle", "Body")),
];
const original = writeOfficeArchive(
  wordPackage(elements.join(""), {
    styles:
      `<w:style w:type="paragraph" w:styleId="Title1">${w("name", "heading 1")}<w:rPr>${w("color", "0000FF")}</w:rPr></w:style>` +
      `<w:style w:type="paragraph" w:styleId="Body">${w("name", "Body Text")}<w:pPr>${w("jc", "both")}<w:spacing w:after="200"/></w:pPr><w:rPr>${w("sz", 22)}</w:rPr></w:style>` +
      `<w:style w:type="paragraph" w:styleId="Item">${w("name", "List")}</w:style>` +
      `<w:style w:type="paragraph" w:styleId="Title3">${w("name", "heading 3")}<w:rPr><w:color w:val="1F3763" w:themeColor="accent1" w:themeShade="7F"/></w:rPr></w:style>`,
    section: `<w:pgMar w:top="1440" w:header="300" w:footer="400"/><w:pgNumType w:fmt="decimal"/><w:docGrid w:type="lines" w:linePitch="312"/>`,
    settings: w("defaultTabStop", 1304),
    numbering:
      `<w:abstractNum w:abstractNumId="4">${level("bullet", "•")}</w:abstractNum>` +
      `<w:abstractNum w:abstractNumId="5">${level("decimal", "%1.")}</w:abstractNum>` +
      `<w:num w:numId="1">${w("abstractNumId", 4)}</w:num><w:num w:numId="2">${w("abstractNumId", 5)}</w:num>`,
  }),
);
const { model } = readRichDocument(original);
const [title, body, bullets, empty, numbers, cells, end] = model.doc.content!;
const items = (list: BlockNode) => list.content as ListItemNode[];
const bold: Mark = { type: "bold" };
const textOf = (block: BlockNode) => block.content![0] as ReturnType<typeof text>;
const worded = (block: BlockNode, words: string, ...marks: Mark[]) =>
  ({
    ...block,
    content: [{ ...textOf(block), text: words, marks: [...textOf(block).marks!, ...marks] }],
  }) as BlockNode;
const list = (start: number, ...texts: string[]): BlockNode => ({
  type: "orderedList",
  attrs: { start },
  content: texts.map((words) => item(paragraph(words))),
});
const source: InlineNode = {
  type: "citation",
  attrs: { key: "a", author: "Curie", year: "1911", title: "Radioactivity", publisher: "" },
};
const inTable = (...blocks: BlockNode[]): TableNode => ({
  ...(cells as TableNode),
  content: [row({ ...(cells as TableNode).content![0].content![0], content: blocks })],
});
const beforeEnd = [title, body, bullets, empty, numbers, cells];
const replaced = { id: 5, author: "Ada", date: "2024-05-31T09:00:00Z" }; // both are one change
const [inCell] = (cells as TableNode).content![0].content![0].content!;

test.each<[string, BlockNode[], number[]]>([
  ["a new paragraph", [title, body, paragraph("new"), bullets, empty, numbers, cells, end], []],
  ["a paragraph taken out", [title, bullets, empty, numbers, cells, end], [1]],
  [
    "a paragraph parted",
    [title, worded(body, "On"), worded(body, "e"), bullets, empty, numbers, cells, end],
    [1],
  ],
  ["a bold word", [...beforeEnd, worded(end, "End", bold)], [7]],
  [
    "a word in place of another, with changes tracked",
    [
      ...beforeEnd,
      {
        ...end,
        content: [
          ...worded(end, "End", { type: "deletion", attrs: replaced }).content!,
          ...worded(end, "Signed", { type: "insertion", attrs: replaced }).content!,
        ],
      } as BlockNode,
    ],
    [7],
  ],
  [
    "another alignment",
    [...beforeEnd, { ...end, attrs: { ...end.attrs, textAlign: "left" } } as BlockNode],
    [7],
  ],
  [
    "edits in two places",
    [worded(title, "Titles"), body, bullets, empty, numbers, cells, end, paragraph("new")],
    [0],
  ],
  [
    "a new item",
    [
      title,
      body,
      { ...bullets, content: [...items(bullets), item(paragraph("blue"))] } as BlockNode,
      empty,
      numbers,
      cells,
      end,
    ],
    [],
  ],
  [
    "a paragraph without a number in an item",
    [
      title,
      body,
      {
        ...bullets,
        content: [item(...items(bullets)[0].content!, paragraph("more")), items(bullets)[1]],
      } as BlockNode,
      empty,
      numbers,
      cells,
      end,
    ],
    [],
  ],
  [
    "a list within the list",
    [
      title,
      body,
      {
        ...bullets,
        content: [
          items(bullets)[0],
          item(...items(bullets)[1].content!, {
            type: "orderedList",
            attrs: { start: 3 },
            content: [item(paragraph("dark"))],
          }),
        ],
      } as BlockNode,
      empty,
      numbers,
      cells,
      end,
    ],
    [],
  ],
  [
    "a new list",
    [...beforeEnd, end, { type: "bulletList", content: [item(paragraph("new"))] }],
    [],
  ],
  ["a new heading", [...beforeEnd, heading(1, "New"), end], []],
  ["a new line", [...beforeEnd, { type: "horizontalRule" }, end], []],
  ["a new heading in a shade of the theme", [...beforeEnd, heading(3, "New"), end], []],
  [
    "contents, a quote, program text and sources",
    [
      { type: "tableOfContents", attrs: { levels: 2 } },
      ...beforeEnd,
      end,
      { type: "blockquote", content: [paragraph("quoted"), list(1, "a", "b")] },
      { type: "codeBlock", content: [text("if (a)\n\tb();")] },
      paragraph("See ", source),
      { type: "bibliography" },
    ],
    [],
  ],
  [
    "a remark in a list within a list",
    [
      ...beforeEnd,
      end,
      {
        type: "orderedList",
        content: [
          item(paragraph("1"), list(1, "a"), paragraph("remark"), list(2, "b")),
          item(paragraph("2")),
        ],
      },
    ],
    [],
  ],
  [
    "a new table and picture",
    [
      ...beforeEnd,
      end,
      { type: "table", content: [row({ type: "tableCell", content: [list(1, "a")] })] },
      { type: "table", content: [row(cell("new"))] },
      { type: "image", attrs: { src: smallPng } },
      paragraph(""),
    ],
    [],
  ],
  [
    "a link",
    [...beforeEnd, worded(end, "End", { type: "link", attrs: { href: "https://example.org/" } })],
    [7],
  ],
  [
    "a link, with changes tracked",
    [
      ...beforeEnd,
      end,
      paragraph(
        text(
          "new",
          { type: "link", attrs: { href: "https://example.org/" } },
          { type: "insertion", attrs: replaced },
        ),
      ),
    ],
    [],
  ],
  [
    "a note",
    [
      ...beforeEnd,
      end,
      paragraph("noted", { type: "footnote", attrs: { text: "New\nnote" }, marks: [bold] }),
    ],
    [],
  ],
  [
    "a new column",
    [
      title,
      body,
      bullets,
      empty,
      numbers,
      { ...cells, content: [row(...(cells as TableNode).content![0].content!, cell("new"))] },
      end,
    ] as BlockNode[],
    [6],
  ],
  [
    "a paragraph in a cell",
    [title, body, bullets, empty, numbers, inTable(inCell, paragraph("new")), end],
    [6],
  ],
])("after %s, everything else is as it was written", async (_, content, changed) => {
  let archive = original;
  let saved = model;
  for (const words of ["saved", "saved over"]) {
    const last = paragraph(words);
    const edited = { ...model, doc: { ...model.doc, content: [...content, last] } };
    archive = await saveOverImport(edited, archive, { saved });
    saved = edited;
    const files = validateOfficeArchive(archive);
    const written = Buffer.from(files.get("word/document.xml")!).toString();
    elements.forEach((element, index) => {
      if (!changed.includes(index))
        expect(written).toContain(element.replaceAll("<w:rPr></w:rPr>", "<w:rPr/>"));
    });
    expect(Buffer.from(files.get("word/styles.xml")!).toString()).toContain("Body Text");
    const back = readRichDocument(archive);
    expect([back.editable, sameDocument(back.model, edited)]).toEqual([true, true]);
  }
});

test("a list that a remark parts begins anew behind it in the file as on the page", async () => {
  const second = item(paragraph("second"));
  const whole = { ...numbers, content: [...items(numbers), second] } as BlockNode;
  const saved = { ...model, doc: { ...model.doc, content: [whole, end] } };
  const archive = await saveOverImport(saved, original);
  const rest: BlockNode = { type: "orderedList", content: [second] };
  const content = [numbers, paragraph("A remark"), rest, end];
  const edited = { ...model, doc: { ...model.doc, content } };
  const files = validateOfficeArchive(await saveOverImport(edited, archive, { saved }));
  expect(Buffer.from(files.get("word/document.xml")!).toString()).toContain(elements.at(-1));
  files.delete(documentStatePart);
  const starts = importWordDocument(files).model.doc.content!.map(({ attrs }) => attrs);
  expect([starts[0], starts[2]]).toEqual([{ start: 1 }, { start: 1 }]);
});

test("a new list that a remark parts is one list in the file, too", async () => {
  const content = [...beforeEnd, list(1, "a", "b"), paragraph("remark"), list(3, "c")];
  const edited = { ...model, doc: { ...model.doc, content } };
  const files = validateOfficeArchive(await saveOverImport(edited, original));
  const written = Buffer.from(files.get("word/document.xml")!).toString();
  const ids = Array.from(written.matchAll(/<w:numId w:val="(\d+)"/g), ([, id]) => id);
  expect(ids.slice(-3)).toEqual(["3", "3", "3"]);
});

test("the links of a web page take little room", async () => {
  const links = Array.from({ length: 1_500 }, (_, at) =>
    paragraph(text("here", { type: "link", attrs: { href: `https://example.org/${at}` } })),
  );
  const edited = { ...model, doc: { ...model.doc, content: [...beforeEnd, end, ...links] } };
  const files = validateOfficeArchive(await saveOverImport(edited, original));
  expect(files.get("word/_rels/document.xml.rels")!.length).toBeLessThan(500_000);
});

test("notes are numbered in the order of the text, by which LibreOffice finds them", async () => {
  const noted = (text: string) => paragraph(text, { type: "footnote", attrs: { text } });
  const saved = { ...model, doc: { ...model.doc, content: [...beforeEnd, end, noted("last")] } };
  const archive = await saveOverImport(saved, original);
  const edited = {
    ...saved,
    doc: { ...saved.doc, content: [noted("first"), ...saved.doc.content] },
  };
  const files = validateOfficeArchive(await saveOverImport(edited, archive, { saved }));
  const part = (name: string) => Buffer.from(files.get(`word/${name}.xml`)!).toString();
  const ids = (name: string) =>
    Array.from(part(name).matchAll(/<w:footnote(?:Reference)? w:id="(\d+)"/g), ([, id]) => id);
  expect([ids("document"), ids("footnotes")]).toEqual([
    ["1", "2"],
    ["1", "2"],
  ]);
  expect(part("footnotes")).toMatch(/first.*last/);
});

test("lines without text have their font in the file, too", async () => {
  const marks = [{ type: "textStyle", attrs: { fontFamily: "Georgia", fontSize: "24pt" } }];
  const lines = [empty, paragraph()].map((line) => ({ ...line, marks }) as BlockNode);
  const edited = { ...model, doc: { ...model.doc, content: [title, ...lines, end] } };
  const files = validateOfficeArchive(await saveOverImport(edited, original));
  files.delete(documentStatePart);
  const { content } = importWordDocument(files).model.doc;
  expect(content!.slice(1, 3)).toMatchObject([{ marks }, { marks }]);
});

test("the first heading of a level looks like one in other programs, too", async () => {
  const own = { fontFamily: "Georgia", colorAutomatic: true };
  const words = text("New", { type: "textStyle", attrs: own });
  const edited = {
    ...model,
    doc: { ...model.doc, content: [...beforeEnd, heading(2, words), end] },
  };
  const files = validateOfficeArchive(await saveOverImport(edited, original));
  const written = Buffer.from(files.get("word/document.xml")!).toString();
  for (const element of elements) expect(written).toContain(element);
  files.delete(documentStatePart);
  expect(importWordDocument(files).model.doc.content!.at(-2)).toMatchObject({
    attrs: { level: 2, keepNext: true },
    content: [
      {
        text: "New",
        marks: [bold, { type: "textStyle", attrs: { ...own, fontSize: "19.5pt" } }],
      },
    ],
  });
});

test("text of its own size becomes as bold in the file as every heading is on the page", async () => {
  const turned = { ...body, type: "heading", attrs: { ...body.attrs, level: 2 } } as BlockNode;
  const content = [title, turned, bullets, empty, numbers, cells, end];
  const edited = { ...model, doc: { ...model.doc, content } };
  const files = validateOfficeArchive(await saveOverImport(edited, original));
  const written = Buffer.from(files.get("word/document.xml")!).toString();
  expect(written).toContain(elements.at(-1));
  files.delete(documentStatePart);
  const [words] = importWordDocument(files).model.doc.content![1]!.content!;
  const size = { type: "textStyle", attrs: { fontSize: "11pt" } };
  expect(words).toMatchObject({ text: "One ", marks: [bold, size] });
});

test.each<[string, Partial<RichDocument>, string, RegExp]>([
  [
    "margins",
    { layout: { ...model.layout, left: 1.5 } },
    "word/document.xml",
    /w:left="2160" .*w:header="300" .*w:docGrid/,
  ],
  [
    "a turned page",
    { layout: { ...model.layout, landscape: true } },
    "word/document.xml",
    /w:orient="landscape"/,
  ],
  [
    "two columns",
    { layout: { ...model.layout, columns: 2, columnGap: 0.25, columnSeparator: false } },
    "word/document.xml",
    /w:pgNumType .*w:cols .*w:docGrid/,
  ],
  ["a header", { layout: { ...model.layout, header: "Top" } }, "word/header1.xml", /Top/],
  ["page numbers", { layout: { ...model.layout, pageNumbers: true } }, "word/footer1.xml", /PAGE/],
  [
    "tracked changes",
    { review: { enabled: true } },
    "word/settings.xml",
    /trackRevisions.*defaultTabStop/,
  ],
])("%s leave the text as it was written", async (_, changes, part, expected) => {
  const edited = { ...model, ...changes };
  const archive = await saveOverImport(edited, original);
  const files = validateOfficeArchive(archive);
  const written = (name: string) => Buffer.from(files.get(name)!).toString();
  for (const element of elements) expect(written("word/document.xml")).toContain(element);
  expect(written(part)).toMatch(expected);
  files.delete(documentStatePart);
  const back = importWordDocument(files);
  expect([back.issues, back.model.layout, back.model.review?.enabled ?? false]).toEqual([
    [],
    edited.layout,
    edited.review?.enabled ?? false,
  ]);
});

test("changes in an edited paragraph keep their dates, or have none as before", async () => {
  const dates = [
    "",
    ` w:date="2024-05-31T09:00:00+02:00"`,
    ` w:date="2024-05-31T09:00:00.1234567Z"`,
  ];
  const changes = dates.map(
    (date, at) => `<w:ins w:id="${at}" w:author="Ada"${date}>${r("a")}</w:ins>`,
  );
  const archive = writeOfficeArchive(wordPackage(p(r("Agreed ") + changes.join(""))));
  const { model } = readRichDocument(archive);
  const [{ content }] = model.doc.content as [ReturnType<typeof paragraph>];
  const doc = { ...model.doc, content: [paragraph("New", ...content!)] };
  const files = validateOfficeArchive(await saveOverImport({ ...model, doc }, archive));
  const written = Buffer.from(files.get("word/document.xml")!).toString();
  expect(
    Array.from(written.matchAll(/<w:ins [^>]*?(?:w:date="(.*?)")?>/g), ([, date]) => date),
  ).toEqual([undefined, "2024-05-31T07:00:00.000Z", "2024-05-31T09:00:00.123Z"]);
});

test("a new comment leaves the text as it was written, and another edit keeps it", async () => {
  const on = (block: BlockNode, id: number) =>
    ({
      ...block,
      content: block.content!.map((node) => ({
        ...node,
        marks: [...(node as ReturnType<typeof text>).marks!, { type: "comment", attrs: { id } }],
      })),
    }) as BlockNode;
  const comment = (id: number, words: string) => ({
    id,
    text: words,
    author: "Ada",
    date: "2024-05-31T09:00:00Z",
    resolved: false,
  });
  const numbered = { type: "doc", content: [list(1, "Here")] } as DocumentComment["body"];
  const review = {
    comments: [
      comment(5, "Really?"),
      { ...comment(7, "Here"), body: numbered! },
      { ...comment(9, "Yes."), parentId: 5 },
    ],
  };
  const content = [title, on(body, 5), bullets, empty, numbers, inTable(on(inCell, 7)), end];
  let saved = model;
  let archive = original;
  for (const more of [[], [paragraph("more")]]) {
    const edited = { ...model, review, doc: { ...model.doc, content: [...content, ...more] } };
    archive = await saveOverImport(edited, archive, { saved });
    saved = edited;
    const files = validateOfficeArchive(archive);
    const written = Buffer.from(files.get("word/document.xml")!).toString();
    for (const index of [0, 2, 3, 4, 5, 7]) expect(written).toContain(elements[index]);
    files.delete(documentStatePart);
    const back = importWordDocument(files);
    const comments = back.model.review!.comments!;
    expect([back.issues, comments.map(({ text }) => text)]).toEqual([
      [],
      ["Really?", "Here", "Yes."],
    ]);
    expect(comments[1].body!.content[0].type).toBe("orderedList");
  }
});
