/*
 * Checks the reading of tables from a whole OpenDocument to the finished document. Small builders
 * put the XML together from strings, `odtFile` packs it with the styles, and `readOdtDocument`
 * reads it back. Tables that can be read are compared as lines of text or by their attributes, the
 * others by the error they throw. The last tests stand right at the limits, so they have to change
 * along with them.
 */
import { expect, test } from "vitest";
import { documentLines } from "../../testing/document-lines";
import { readOdtDocument } from "../read-odt-document";
import { odtFile, odtStyle } from "../testing/odt-file";

const border = `fo:border="0.5pt solid #000000"`;
/**
 * "black" mixes a general padding with one for the left side alone, which has to win: 0.1in is
 * 7.2pt.
 */
const styles =
  odtStyle("table-column", "inch", `style:column-width="1in"`) +
  odtStyle("table-column", "one", `style:rel-column-width="1*"`) +
  odtStyle("table-column", "three", `style:rel-column-width="3*"`) +
  odtStyle("table-cell", "black", `${border} fo:padding="1pt 2pt" fo:padding-left="0.1in"`);

/**
 * One inch is 1440 twips, the number that the expected grids show for this column.
 */
const inch = `<table:table-column table:style-name="inch"/>`;
const cell = (text: string, attributes = "") =>
  `<table:table-cell ${attributes}><text:p>${text}</text:p></table:table-cell>`;
/**
 * Has a style with borders on purpose. The "spans" case still expects a table without borders, so
 * the style of a covered place must not count.
 */
const covered = '<table:covered-table-cell table:style-name="black"/>';
const row = (...cells: string[]) => `<table:table-row>${cells.join("")}</table:table-row>`;
const header = (...rows: string[]) =>
  `<table:table-header-rows>${rows.join("")}</table:table-header-rows>`;
const wide = (columns: number) => `table:number-columns-spanned="${columns}"`;
const tall = (rows: number) => `table:number-rows-spanned="${rows}"`;
const table = (...parts: string[]) => `<table:table>${parts.join("")}</table:table>`;

/**
 * Puts the shared styles before those of the case, so a case may use "inch" or "black" without
 * defining them.
 */
const read = (body: string, automatic = "") =>
  documentLines({ doc: readOdtDocument(odtFile({ body, automatic: styles + automatic })).doc });

/**
 * The grid is in twips and the width in points, 20 twips each: three columns of 1440 give 216
 * points.
 */
const looks = (
  grid: number[],
  width = `{"kind":"points","value":${grid.reduce((a, b) => a + b) / 20}}`,
  rest = "wordTableAutoFit=true wordTableBorderMode=none",
) => `(table wordTableGrid=${JSON.stringify(grid)} wordTableWidth=${width} ${rest})`;
/** A cell without padding. */
const plain = (text: string, spans = "") =>
  `{${spans}wordCellMargins={"top":0,"right":0,"bottom":0,"left":0}} ${text}`;

// Each case has a name, a body and the expected lines, first the table and then its rows. In
// "spans", "c" takes two columns of two rows, so the last row has two covered places and lists
// only "e". In "proportions of the page", the shares 1 and 3 divide 9360 twips into 2340 and 7020.
test.each<[string, string, string[]]>([
  [
    "spans",
    table(
      inch.repeat(3),
      header(row(cell("a", wide(2)), covered, cell("b"))),
      row(cell("c", `${wide(2)} ${tall(2)}`), covered, cell("d")),
      row(covered, covered, cell("e")),
    ),
    [
      looks([1440, 1440, 1440]),
      `| (header) ${plain("a", "colspan=2 ")} | (header) ${plain("b")} |`,
      `| ${plain("c", "colspan=2 rowspan=2 ")} | ${plain("d")} |`,
      `| ${plain("e")} |`,
    ],
  ],
  [
    "proportions of the page",
    table(
      `<table:table-column table:style-name="one"/><table:table-column table:style-name="three"/>`,
      row(cell("a"), cell("b")),
    ),
    [looks([2340, 7020]), `| ${plain("a")} | ${plain("b")} |`],
  ],
  [
    "repeated rows, columns and cells",
    table(
      `<table:table-column table:style-name="inch" table:number-columns-repeated="2"/>`,
      `<table:table-row table:number-rows-repeated="2">${cell("a", `table:number-columns-repeated="2"`)}</table:table-row>`,
    ),
    [looks([1440, 1440]), ...Array<string>(2).fill(`| ${plain("a")} | ${plain("a")} |`)],
  ],
  [
    "borders and padding",
    `<table:table table:default-cell-style-name="black">${inch}${row("<table:table-cell/>")}</table:table>`,
    [
      looks([1440], undefined, "wordTableAutoFit=true wordTableBorderMode=single-black"),
      `| {wordCellMargins={"top":1,"right":2,"bottom":1,"left":7.2}}  |`,
    ],
  ],
  [
    "a table in a cell, which is as wide as that cell",
    table(
      inch,
      row(
        `<table:table-cell>${table(`<table:table-column table:style-name="one"/>`, row(cell("a")))}</table:table-cell>`,
      ),
    ),
    [looks([1440]), `| ${plain(looks([1440]))} / | ${plain("a")} | |`],
  ],
])("reads tables with %s", (_, body, lines) => {
  expect(read(body)).toEqual(lines);
});

// The first case states both widths, and the percentage has to win over the 3 inches.
test.each([
  [`style:rel-width="50%" style:width="3in"`, { kind: "percent", value: 50 }],
  [`style:width="2in" table:align="margins"`, { kind: "points", value: 144 }],
])("a table's width with %s", (properties, width) => {
  const body = `<table:table table:style-name="T">${inch}${row(cell("a"))}</table:table>`;
  const automatic = styles + odtStyle("table", "T", properties);
  const [node] = readOdtDocument(odtFile({ body, automatic })).doc.content!;
  // The table is 2 inches wide in the second case, yet its only column keeps the 1440 twips of its
  // own style: the grid isn't stretched to the width.
  expect(node?.attrs).toMatchObject({ wordTableWidth: width, wordTableGrid: [1440] });
});

// A line between two cells is stated by one of them: "A" leaves out its right border because "B"
// has a left one, and "C" and "D" leave out the top because the row above has a bottom one.
// Together they still have to count as a full grid of black lines. The left margin of 0.0035in is
// about 5 twips, within the 6 that `isBesideText` lets pass.
test("reads a table as LibreOffice writes it: each line once, and much that says nothing", () => {
  const automatic =
    odtStyle(
      "table",
      "T",
      `style:width="2in" table:align="margins" fo:margin-top="0in" fo:margin-left="0.0035in"`,
    ) +
    odtStyle("table-row", "R", `fo:keep-together="auto"`) +
    odtStyle("table-cell", "A", `${border} fo:border-right="none" style:writing-mode="lr-tb"`) +
    odtStyle("table-cell", "B", border) +
    odtStyle("table-cell", "C", `${border} fo:border-right="none" fo:border-top="none"`) +
    odtStyle("table-cell", "D", `${border} fo:border-top="none" fo:background-color="transparent"`);
  // Each name serves as the style of its cell and as its text.
  const styled = (...names: string[]) =>
    `<table:table-row table:style-name="R">${names.map((name) => cell(name, `table:style-name="${name}"`)).join("")}</table:table-row>`;
  const body = `<table:table table:style-name="T" table:template-name="Default Style">${inch}${inch}${styled("A", "B")}<text:soft-page-break/>${styled("C", "D")}</table:table>`;
  // The first line is enough, since it holds the attributes of the table.
  expect(read(body, automatic)[0]).toContain("wordTableBorderMode=single-black");
});

/**
 * Gives a body and the style it needs, to be spread into a case below. The casts there are needed
 * because this is typed as an array of any length.
 */
const styledCell = (properties: string) => [
  table(inch, row(cell("a", `table:style-name="X"`))),
  odtStyle("table-cell", "X", properties),
];
/**
 * Builds one table more than `depth` says, as depth 0 is already a table with an empty cell.
 */
const nested = (depth: number): string =>
  table(inch, row(`<table:table-cell>${depth ? nested(depth - 1) : ""}</table:table-cell>`));
/**
 * Each cell is an element of its own, without repeat counts. 1667 rows of 3 make 5,001 cells, one
 * above `mostCells`, while rows, slots and elements stay below their limits.
 */
const many = (rows: number, columns: number) =>
  table(
    inch.repeat(columns),
    row(...Array<string>(columns).fill("<table:table-cell/>")).repeat(rows),
  );

// The third entry holds styles for the case alone. "a border on three sides" fails because no
// neighbour draws the missing line, unlike in the test above. "rows of a height" names no row
// style: the default style applies by itself. "two styles of one name" needs no table, as the
// clash is found while the styles are read.
test.each<[string, string, string?]>([
  ["no columns", table(row(cell("a")))],
  ["no rows", table(inch)],
  ["too few cells", table(inch, inch, row(cell("a")))],
  ["too many cells", table(inch, row(cell("a"), cell("b")))],
  ["a span without covered cells", table(inch, inch, row(cell("a", wide(2))))],
  ["a covered cell under no span", table(inch, inch, row(cell("a"), covered))],
  [
    "text in a covered cell",
    table(
      inch,
      inch,
      row(
        cell("a", wide(2)),
        `<table:covered-table-cell><text:p>b</text:p></table:covered-table-cell>`,
      ),
    ),
  ],
  ["a span beyond the last row", table(inch, row(cell("a", tall(2))))],
  ["a header row behind others", table(inch, row(cell("a")), header(row(cell("b"))))],
  ["numbers", table(inch, row(cell("1", `office:value-type="float"`)))],
  [
    "hidden columns",
    table(
      `<table:table-column table:style-name="inch" table:visibility="collapse"/>`,
      row(cell("a")),
    ),
  ],
  ["columns without a width", table("<table:table-column/>", row(cell("a")))],
  ["an unknown style", table(inch, row(cell("a", `table:style-name="X"`)))],
  [
    "a border on three sides",
    ...(styledCell(`${border} fo:border-right="none"`) as [string, string]),
  ],
  ["centred cells", ...(styledCell(`style:vertical-align="middle"`) as [string, string])],
  ["different borders", table(inch, inch, row(cell("a"), cell("b", `table:style-name="black"`)))],
  [
    "another line beside a usual one",
    table(
      inch,
      inch,
      row(cell("a", `table:style-name="black"`), cell("b", `table:style-name="X"`)),
    ),
    odtStyle("table-cell", "X", `${border} fo:border-left="2pt solid #ff0000"`),
  ],
  [
    "rows of a height",
    table(inch, row(cell("a"))),
    `<style:default-style style:family="table-row"><style:table-row-properties style:min-row-height="1in"/></style:default-style>`,
  ],
  ["two styles of one name", "", odtStyle("table-cell", "X") + odtStyle("table-cell", "X", border)],
  ["18 tables in one another", nested(17)],
  ["5,001 cells", many(1667, 3)],
])("refuses tables with %s", (_, body, automatic) => {
  // The message is the same for every refusal, so a case that breaks two rules wouldn't show which
  // of them was noticed.
  expect(() => read(body, automatic)).toThrow(
    "This OpenDocument table has unsupported or inconsistent formatting. The original is unchanged.",
  );
});

test("reads what is just within the limits", () => {
  // 17 tables in one another still give two lines, because the inner ones are written within the
  // row of the outermost.
  expect(read(nested(16))).toHaveLength(2);
  // Exactly 5,000 cells: one line for the table and one for each of the 1000 rows.
  expect(read(many(1000, 5))).toHaveLength(1001);
});

// Here the message isn't that of `refuseTable`: it tells the user which percentages can be used.
test("refuses widths that our tables can't have", () => {
  const body = `<table:table table:style-name="T">${inch}${row(cell("a"))}</table:table>`;
  expect(() => read(body, odtStyle("table", "T", `style:rel-width="33.33%"`))).toThrow(
    "Use a table percentage above zero and at most 100%.",
  );
});
