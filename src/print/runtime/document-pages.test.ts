// Documents as another program reads them from the PDF.

import { expect, test } from "vitest";
import type {
  BlockNode,
  CellNode,
  InlineNode,
  ParagraphNode,
  RichDocument,
} from "../../documents/model/rich-document";
import { cell, documentOf, heading, item, row, styled } from "../../documents/testing/documents";
import { smallPng } from "../../documents/testing/pictures";
import type { PrintedPage } from "../testing/printed-pages";
import { sharedPrinter } from "../testing/shared-printer";

const { printedPages } = sharedPrinter();

const filler = (words: number) => "lorem ipsum dolor sit amet ".repeat(words / 5);

/** A paragraph that begins and ends with words of its own. Its note does, too. */
function numbered(i: number, { words = 60, note = 0, justified = false } = {}): BlockNode {
  const notes = note
    ? [{ type: "footnote" as const, attrs: { text: `note${i}; ${filler(note)}end${i}.` } }]
    : [];
  const attrs = justified ? { textAlign: "justify" as const } : {};
  return styled(
    attrs,
    `first${i}; ${filler(words / 2)}`,
    `call${i};`,
    ...notes,
    filler(words / 2),
    `last${i}.`,
  );
}

const several = <Item>(count: number, make: (i: number) => Item) =>
  Array.from({ length: count }, (_, i) => make(i));
const withNotes = (i: number) => numbered(i, { note: i % 4 === 1 ? 20 : 0 });

const headingCell = (text: string): CellNode => ({
  type: "tableHeader",
  content: [styled({}, text)],
});

function tableCell(i: number, attrs: CellNode["attrs"]): CellNode {
  return { type: "tableCell", ...(attrs && { attrs }), content: [withNotes(i)] };
}

function keptCell(i: number): CellNode {
  const { content } = numbered(i + 2, { words: 30, note: 10 }) as ParagraphNode;
  return {
    type: "tableCell",
    content: [{ type: "paragraph", attrs: { keepNext: true }, content }],
  };
}

/** Every third row begins with a cell over three rows. */
function mergedTable(rows: number): BlockNode {
  const content = several(rows, (i) =>
    row(...(i % 3 === 0 ? [cell(`merged${i}.`, { rowspan: 3 })] : []), tableCell(i, undefined)),
  );
  return { type: "table", attrs: { wordTableGrid: [3_000, 6_360] }, content };
}

/** Tables on pages of their own. Each has a row that is a little longer than the one before. */
function longRows(rowspan: number, heading?: CellNode): BlockNode[] {
  return several(12, (i): BlockNode[] => {
    const long: CellNode = {
      type: "tableCell",
      content: [numbered(i, { words: 200 + 20 * i, note: 40 })],
    };
    const rows = [
      row(cell("beside", { rowspan }), cell(filler(20))),
      row(...(rowspan === 1 ? [cell("beside")] : []), long),
      row(cell("below"), cell(filler(20))),
    ];
    const content = heading ? [row(heading, heading), ...rows] : rows;
    return [{ type: "table", content }, { type: "pageBreak" }];
  }).flat();
}

/** Cells that go on into the next column, where the row below could begin beside them. */
function longMergedCells(): BlockNode[] {
  const noted = (i: number, note: number): CellNode => ({
    type: "tableCell",
    content: [numbered(i, { words: 100, note })],
  });
  return several(4, (i): BlockNode[] => {
    const content = [numbered(3 * i, { words: 500 + 30 * i })];
    const rows = [
      row({ type: "tableCell", attrs: { rowspan: 2 }, content }, noted(3 * i + 1, 60)),
      row(noted(3 * i + 2, 20)),
    ];
    return [
      { type: "table", attrs: { wordTableGrid: [3_000, 3_000] }, content: rows },
      { type: "pageBreak" },
    ];
  }).flat();
}

/** Two lines that are as high as a page, but for the borders of their cell. */
function fullPage(i: number): BlockNode[] {
  const attrs = { lineRule: "exact", lineSpacing: 323.4 + i / 20, spaceAfter: 0 } as const;
  const lines = styled(attrs, `first${i}.`, { type: "hardBreak" }, `last${i}.`);
  const rows = [
    row({ type: "tableCell", content: [lines] }, cell("beside")),
    row(cell("merged", { rowspan: 2 }), cell("beside")),
    row(cell("below")),
  ];
  return [styled({}, `above${i}.`), { type: "table", content: rows }];
}

/** Before notes are placed, its last paragraph seems to begin a page later than it does. */
function earlierThanItSeemed(): RichDocument {
  const text = (i: number, before: number, after: number, note: InlineNode[]) =>
    styled({}, `first${i}; ${filler(before)}call${i};`, ...note, ` ${filler(after)}last${i}.`);
  const note = (i: number): InlineNode[] => [
    { type: "footnote", attrs: { text: `note${i}; end${i}.` } },
  ];
  const content = [text(1, 45, 35, note(1)), text(2, 50, 35, note(2)), text(3, 15, 15, [])];
  const cells = row(cell(""), { type: "tableCell", content }, cell(""));
  return {
    ...documentOf(
      { type: "table", attrs: { wordTableGrid: [3_000, 3_000, 3_000] }, content: [cells] },
      styled({}),
      styled({ keepNext: true, keepLines: true }, `first4; ${filler(150)}`),
      { type: "image", attrs: { src: smallPng, width: 525, height: 703 } },
      styled({}, "call5;", ...note(5)),
    ),
    layout: { paper: "A4" },
  };
}

test.each<[string, RichDocument]>([
  ["text that begins earlier than it seemed", earlierThanItSeemed()],
  ["text", documentOf(...several(60, withNotes))],
  ["justified text", documentOf(...several(40, (i) => numbered(i, { note: 10, justified: true })))],
  [
    "a long list",
    documentOf({ type: "orderedList", content: several(60, (i) => item(withNotes(i))) }),
  ],
  ["a long table with merged rows", documentOf(mergedTable(60))],
  [
    "two columns",
    { ...documentOf(...several(60, withNotes)), layout: { columns: 2, paper: "A4" } },
  ],
  [
    "a table in two columns",
    { ...documentOf(mergedTable(60), numbered(60)), layout: { columns: 2 } },
  ],
  [
    "a row longer than two columns",
    {
      ...documentOf({
        type: "table",
        content: [row({ type: "tableCell", content: several(30, withNotes) }, cell("beside"))],
      }),
      layout: { columns: 2 },
    },
  ],
  [
    "a row in two columns that is longer than notes leave of the page",
    {
      ...documentOf(
        {
          type: "table",
          content: [row({ type: "tableCell", content: [numbered(0, { words: 200 })] })],
        },
        numbered(1, { note: 500 }),
        ...several(30, (i) => numbered(i + 2)),
      ),
      layout: { columns: 2 },
    },
  ],
  [
    "a row longer than a page",
    documentOf({
      type: "table",
      content: [row({ type: "tableCell", content: several(20, withNotes) }, cell("beside"))],
    }),
  ],
  [
    "a long row beside text that is to stay with the next",
    documentOf(numbered(0, { words: 200 }), {
      type: "table",
      content: [
        row(...several(3, () => cell("above"))),
        row({ type: "tableCell", content: [numbered(1, { words: 900 })] }, ...several(2, keptCell)),
      ],
    }),
  ],
  ["long rows in two columns", { ...documentOf(...longRows(1)), layout: { columns: 2 } }],
  [
    "long rows beside merged cells in two columns",
    { ...documentOf(...longRows(2)), layout: { columns: 2 } },
  ],
  [
    "long merged cells in two columns",
    { ...documentOf(...longMergedCells()), layout: { columns: 2 } },
  ],
  [
    "long rows below a heading",
    { ...documentOf(...longRows(1, headingCell("Heading"))), layout: { paper: "A5" } },
  ],
  ["rows whose borders alone have no room", documentOf(...several(6, fullPage).flat())],
  [
    "long notes below pictures that fill most of a page",
    documentOf(
      ...several(3, (i): BlockNode[] => [
        { type: "image", attrs: { src: smallPng, width: 500, height: 700 } },
        numbered(i, { words: 10, note: 400 }),
        { type: "pageBreak" },
      ]).flat(),
    ),
  ],
  [
    "notes that drive their number away",
    documentOf(...several(20, (i) => numbered(i, { note: 120 }))),
  ],
])("%s has every word once and each note at the foot of its page", async (_, document) => {
  const pages = await printedPages(document);
  expect(pages.length).toBeGreaterThan(2);
  const words = pages.flatMap(({ text }) => text.match(/\b[a-z]+\d+(?=[;.])/g) ?? []);
  const written = JSON.stringify(document.doc).match(/\b[a-z]+\d+(?=[;.])/g)!;
  expect(words.toSorted()).toEqual(written.toSorted());

  for (const page of pages)
    for (const [note = "", number] of page.text.matchAll(/note(\d+);/g)) {
      const call = lineOf(page, `call${number};`);
      expect(call, `the number of ${note}`).toBeDefined();
      const lowestText = Math.max(...page.items.filter(({ size }) => size > 10).map(({ y }) => y));
      expect(lineOf(page, note)!).toBeGreaterThan(lowestText);
    }
});

const lineOf = ({ items }: PrintedPage, word: string) =>
  items.find(({ text }) => text.includes(word))?.y;

test.each([
  ["from one column into the next", 2, (table: BlockNode) => table],
  [
    "over a page within another table",
    1,
    (table: BlockNode): BlockNode => ({
      type: "table",
      content: [row({ type: "tableCell", content: [styled({}, filler(400)), table] })],
    }),
  ],
])("a row stands below merged cells that go on %s", async (_, columns, placed) => {
  const tables = several(6, (i): BlockNode[] => {
    const content = [numbered(i, { words: 620 + 40 * i })];
    const rows = [
      row({ type: "tableCell", attrs: { rowspan: 2 }, content }, cell("beside")),
      row(cell(filler(25))),
      row(cell("below"), cell("below")),
    ];
    return [
      placed({ type: "table", attrs: { wordTableGrid: [3_000, 3_000] }, content: rows }),
      { type: "pageBreak" },
    ];
  });
  const document = { ...documentOf(...tables.flat()), layout: { columns } };
  const pages = await printedPages(document);
  const ends = pages.filter(({ text }) => text.includes("below"));
  expect(ends).toHaveLength(6);
  for (const [i, page] of ends.entries())
    expect(lineOf(page, "below")).toBeGreaterThan(lineOf(page, `last${i}.`)! + 10);
});

test("a list in two columns counts on from page to page, also behind a page break in it", async () => {
  const items = several(20, (i) => {
    const { content } = numbered(i, { words: 150, note: 10 }) as ParagraphNode;
    return item({ type: "paragraph", attrs: { pageBreakBefore: i === 4 }, content });
  });
  const list = documentOf({ type: "orderedList", content: items });
  const document = { ...list, layout: { columns: 2 } };
  const pages = await printedPages(document);
  const numbers = pages.flatMap(({ text }) => text.match(/\d+(?=\.\s*first)/g) ?? []);
  expect(numbers).toEqual(several(20, (i) => `${i + 1}`));
});

test("on the last page, too, no row in two columns goes on behind the notes", async () => {
  const cells = row({ type: "tableCell", content: [numbered(0, { words: 200 })] });
  const document: RichDocument = {
    ...documentOf({ type: "table", content: [cells] }, numbered(1, { note: 500 })),
    layout: { columns: 2 },
  };
  const [page] = await printedPages(document);
  const lowestText = Math.max(...page!.items.filter(({ size }) => size > 10).map(({ y }) => y));
  expect(lineOf(page!, "note1;")).toBeGreaterThan(lowestText);
});

test("in a cell in two columns no paragraph can begin a page, also not with notes", async () => {
  const content = several(4, () => styled({ pageBreakBefore: true }, filler(60)));
  const table: BlockNode = { type: "table", content: [row({ type: "tableCell", content })] };
  const document = { ...documentOf(table, numbered(0, { note: 5 })), layout: { columns: 2 } };
  expect(await printedPages(document)).toHaveLength(1);
});

test("a row that ends with its page leaves none empty behind it", async () => {
  const lines = styled({}, Array.from({ length: 87 }, (_, i) => `line${i}`).join("\n"));
  const document: RichDocument = {
    ...documentOf(
      { type: "table", content: [row({ type: "tableCell", content: [lines] })] },
      withNotes(1),
    ),
    layout: { columns: 2, paper: "A4" },
  };
  const pages = await printedPages(document);
  expect(pages.map(({ text }) => /line86|call1/.exec(text)?.[0])).toEqual(["line86", "call1"]);
});

test("a row goes on with its pictures where a note leaves no room for them", async () => {
  const picture: BlockNode = { type: "image", attrs: { src: smallPng, width: 100, height: 600 } };
  const cells: CellNode[] = [
    { type: "tableCell", content: [picture] },
    { type: "tableCell", content: [numbered(1), picture, numbered(2, { words: 10, note: 50 })] },
  ];
  const rows = [row(headingCell("Heading"), headingCell("Heading")), row(...cells)];
  const document: RichDocument = {
    ...documentOf({ type: "table", attrs: { wordTableGrid: [3_000, 3_000] }, content: rows }),
    layout: { paper: "A4", landscape: true, columns: 2 },
  };
  const pages = await printedPages(document);
  const words = pages.map(({ text }) => text.match(/(first|last|end)\d/g));
  expect(words).toEqual([["first1", "last1"], ["first2", "last2"], ["end2"]]);
});

test("exact lines that fill the last page leave none empty behind it", async () => {
  const line = styled({ lineRule: "exact", lineSpacing: 24, spaceAfter: 0 }, "line");
  const pages = await printedPages(documentOf(...several(54, () => line)));
  expect(pages.map(({ text }) => text.match(/line/g)?.length)).toEqual([27, 27]);
});

test("notes stand equally low on all pages, whatever the margins", async () => {
  const withBreak = (i: number): BlockNode[] => [numbered(i, { note: 5 }), { type: "pageBreak" }];
  const document: RichDocument = {
    ...documentOf(...several(20, withBreak).flat()),
    layout: { top: 1.2, bottom: 0.8 }, // whole pixels only together
  };
  const pages = await printedPages(document);
  const places = several(20, (i) => Math.round(lineOf(pages[i]!, `note${i};`)!));
  expect(new Set(places).size).toBe(1);
});

test("a note longer than a page goes on at the foot of the next ones", async () => {
  const long = numbered(1, { note: 1_500 });
  const pages = await printedPages(documentOf(numbered(0), long, numbered(2, { note: 10 })));
  expect(pages.length).toBeGreaterThan(1);
  expect(pages[0]!.text).toContain("note1;");
  expect(pages.at(-1)!.text).toContain("end1.");
  expect(
    pages
      .map(({ text }) => text)
      .join("")
      .match(/lorem/g),
  ).toHaveLength((1_500 + 3 * 60 + 10) / 5);
});

test("contents name the page on which each heading stands", async () => {
  const chapters = several(8, (i) => [
    heading(1 + (i % 3), `Chapter ${i}.`),
    ...several(7, (j) => withNotes(10 * i + j)),
  ]);
  const contents: BlockNode = { type: "tableOfContents", attrs: { levels: 2 } };
  const document: RichDocument = {
    ...documentOf(contents, ...chapters.flat()),
    layout: { pageNumbers: true },
  };
  const pages = await printedPages(document);
  const [first] = pages;
  for (const i of [0, 1, 3, 4, 6, 7]) {
    const title = `Chapter ${i}.`;
    const page = pages.findIndex(({ items }) =>
      items.some(({ text, size }) => text === title && size > 15),
    );
    const entry = first!.items.find(({ text, size }) => text === title && size < 15)!;
    const number = first!.items.find(({ x, y }) => Math.abs(y - entry.y) < 1 && x > 500);
    expect(number?.text, title).toBe(`${page + 1}`);
    expect(first!.text).toContain(`${title} ${page + 1}\n`); // also when it is copied
  }
  expect(first!.text).toContain(`1 / ${pages.length}`);
});

test.each([0, 5])(
  "what stays with the next paragraph goes to its page, with notes of %i words",
  async (note) => {
    const kept = { keepNext: true, keepLines: true };
    const stays = (name: string) => styled(kept, `${name}. `, filler(60));
    for (const lines of [25, 26, 27]) {
      const before = several(lines, () => styled({ spaceAfter: 0 }, "line"));
      const pages = await printedPages(
        documentOf(numbered(0, { note }), ...before, stays("One"), stays("Two"), numbered(1)),
      );
      const together = pages.filter(({ text }) => /One\.|Two\.|first1;/.test(text));
      expect(together, `behind ${lines} lines`).toHaveLength(1);
    }
  },
);

test.each([{}, { columns: 2 }])(
  "a page break at the start leaves a page empty %o",
  async (layout) => {
    const pageBreak: BlockNode = { type: "pageBreak" };
    for (const note of [0, 5]) {
      const document = { ...documentOf(pageBreak, pageBreak, numbered(0, { note })), layout };
      const pages = await printedPages(document);
      expect(pages.map(({ text }) => text.includes("first0;"))).toEqual([false, false, true]);
    }
  },
);

test.each([{}, { columns: 2 }])("no table reaches beyond the paper %o", async (layout) => {
  const wide = (...cells: CellNode[]): BlockNode => ({
    type: "table",
    attrs: { wordTableWidth: { kind: "points", value: 900 } },
    content: [row(...cells)],
  });
  const table = wide(cell("One"), cell("Two"), cell("Three"));
  const document = { ...documentOf(table, wide({ type: "tableCell", content: [table] })), layout };
  const [{ text, items, width }] = (await printedPages(document)) as [PrintedPage];
  expect(text.match(/One|Two|Three/g)).toHaveLength(6);
  expect(Math.max(...items.map(({ x }) => x))).toBeLessThan(width - 72);
});

test.each([0, 5])(
  "a row longer than a page begins where it stands, and all text comes in order, with notes of %i words",
  async (note) => {
    const code: BlockNode = {
      type: "codeBlock",
      content: [{ type: "text", text: "first1; last1." }],
    };
    const long: CellNode = { type: "tableCell", content: several(20, (i) => numbered(i + 3)) };
    const table: BlockNode = { type: "table", content: [row(cell("first2; last2.")), row(long)] };
    const pages = await printedPages(documentOf(numbered(0, { note }), code, table, numbered(23)));
    expect(pages[0]!.text).toContain("first3;");
    const numbers = pages.flatMap(({ text }) => text.match(/(?<=first)\d+/g));
    expect(numbers).toEqual(several(24, String));
  },
);

test("a long row begins where it stands, also when a short cell ends just above the page's end", async () => {
  const lines = styled({}, "one", { type: "hardBreak" }, "two");
  const short: CellNode = { type: "tableCell", content: [lines] };
  const long: CellNode = { type: "tableCell", content: several(20, numbered) };
  const blocks = several(4, (i): BlockNode[] => [
    styled({ pageBreakBefore: true, spaceAfter: 590 + 2 * i }, "above"),
    { type: "table", content: [row(short, long)] },
  ]);
  const pages = await printedPages(documentOf(...blocks.flat()));
  const begun = pages.filter(({ text }) => text.includes("above") && text.includes("first0;"));
  expect(begun).toHaveLength(4);
});

test("letters that are written as one can be copied from the PDF", async () => {
  const [page] = await printedPages(documentOf(styled({}, "ﬁnd the ﬂow")));
  expect(page!.text).toContain("find the flow");
});

test.each([0, 10])(
  "a table has its heading on each page, and whole numbers, with notes of %i words",
  async (note) => {
    const headings = ["Goods", "Price"].map(headingCell);
    const goods = several(30, (i) => row(cell(filler(60)), cell(`${i + 10}.50`)));
    const table: BlockNode = { type: "table", content: [row(...headings), ...goods] };
    const pages = await printedPages(
      documentOf(numbered(0, { note }), table, numbered(1, { note })),
    );
    expect(pages.length).toBeGreaterThan(3);
    for (const { text } of pages) expect(text.match(/Price/g)).toEqual(["Price"]);
    const whole = pages.flatMap(({ text }) => text.match(/\d\d\.50/g));
    expect(whole).toEqual(several(30, (i) => `${i + 10}.50`));
  },
);

test("a row that just fits stays on its page, also in the later parts of a table", async () => {
  const spaced = (text: string, spaceAfter: number): CellNode => ({
    type: "tableCell",
    content: [styled({ spaceAfter }, text)],
  });
  const tables = several(5, (i): BlockNode[] => {
    const cells = [spaced("one", 500), spaced("two", 500), spaced("three", 585 + i / 4)];
    const rows = [headingCell("Heading"), ...cells, cell("fits"), spaced("five", 500)];
    return [{ type: "table", content: rows.map((each) => row(each)) }, { type: "pageBreak" }];
  });
  for (const { text } of await printedPages(documentOf(...tables.flat())))
    expect(text).toMatch(/^(Heading[^]*)?$/);
});
