/*
 * Checks how rows of RTF become tables, by running whole small documents through the reader and
 * comparing the printed lines or the error. Helpers put the control words together, so that a case
 * states just its look and its texts. The cases go from column grids, merging and margins to the
 * refused inputs, and end with limits that are tried at the last allowed count and at one more.
 */
import { expect, test } from "vitest";
import { documentLines } from "../../testing/document-lines";
import { readRtfDocument } from "../read-rtf-document";

const read = (body: string) =>
  documentLines(readRtfDocument(Buffer.from(`{\\rtf1 ${body}}`, "latin1")));

/** Only the cells, without their margins. */
const cells = (body: string) =>
  read(body)
    .filter((line) => line.startsWith("|"))
    .map((line) => line.replace(/ ?wordCellMargins=\{.*?\}/g, "").replaceAll("{} ", ""));

/**
 * The look needs one \cellx for each text, or \row is refused. The space after \intbl ends that
 * word, so that a text's first letter isn't read as part of it.
 */
const row = (look: string, ...texts: string[]) =>
  `\\trowd${look}${texts.map((text) => `\\pard\\intbl ${text}\\cell`).join("")}\\row`;
const two = "\\cellx2000\\cellx4000";

test("a table ends with the next text, and takes its columns from all rows", () => {
  // The edges 2000 and 4000 give two columns, so the header cell from 0 to 4000 spans both.
  const table = row("\\trhdr\\cellx4000", "a") + row(two, "b\\par c", "");
  expect(cells(`x${table}\\pard`)).toEqual(["| (header) {colspan=2} a |", "| b / c |  |"]);
  // The y closes the first table, so the row after it starts a second one instead of joining the
  // first.
  expect(read(`x${table}\\pard y${row(two, "", "")}`).map((line) => line.slice(0, 6))).toEqual([
    "x",
    "(table",
    "| (hea",
    "| {wor",
    "y",
    "(table",
    "| {wor",
  ]);
});

// A merge word counts for the next \cellx alone: \clvmgf before the two edges merges the left
// column and leaves b and c apart.
test.each<[string, string, string[]]>([
  [
    "downwards",
    row(`\\clvmgf${two}`, "a", "b") + row(`\\clvmrg${two}`, "", "c"),
    ["| {rowspan=2} a | b |", "| c |"],
  ],
  [
    "sideways",
    row("\\clmgf\\cellx2000\\clmrg\\cellx4000", "a", "") + row(two, "b", "c"),
    ["| {colspan=2} a |", "| b | c |"],
  ],
  [
    "where the look is told again behind the cells",
    `\\trowd${two} a\\cell b\\cell\\trowd${two}\\row`,
    ["| a | b |"],
  ],
])("cells are merged %s", (_, body, lines) => {
  expect(cells(body)).toEqual(lines);
});

test("margins come from the gap, the row and the cell", () => {
  // The gap gives 108 / 20 = 5.4 points left and right. The row's left padding of 20 replaces that
  // with 1, while its bottom padding has unit 0 and doesn't count. The first cell's 60 makes 3,
  // and stands at the top too because unequal left and top values are refused.
  const look =
    "\\trgaph108\\trpaddl20\\trpaddfl3\\trpaddb40\\trpaddfb0\\clpadl60\\clpadfl3\\clpadt60\\clpadft3\\brdrs\\cellx1000\\brdrs\\cellx4000";
  expect(read(row(look, "a", "b"))).toEqual([
    '(table wordTableGrid=[1000,3000] wordTableWidth={"kind":"points","value":200} wordTableAutoFit=false wordTableBorderMode=single-black)',
    '| {wordCellMargins={"top":3,"right":5.4,"bottom":0,"left":3}} a | {wordCellMargins={"top":0,"right":5.4,"bottom":0,"left":1}} b |',
  ]);
});

const merge = "Unsupported or malformed RTF horizontal merge.";
const continuation = "Unsupported or orphan RTF vertical continuation.";

// The expected sentence may be just a part of the error, as with the asymmetric padding.
test.each([
  ["\\cellx100", "RTF table properties lack a row definition."],
  ["\\pard\\intbl a", "RTF table row definitions after cell content are not implemented yet."],
  [row("\\trleft-108\\cellx100", ""), "Offset RTF rows are not implemented yet."],
  [row("\\cellx100\\cellx100", "", ""), "RTF cell boundaries must increase within a bounded row."],
  [row(two, ""), "RTF row cell count or terminator differs."],
  [`\\trowd${two}\\cell\\cell a\\row`, "RTF row cell count or terminator differs."],
  [`\\trowd${two}\\trowd`, "Repeated RTF row definition before its content."],
  [`\\trowd\\cellx100 a\\cell\\trowd\\cellx200\\row`, "Repeated RTF row definitions differ."],
  [
    `\\trowd\\cellx100 a\\cell\\trowd\\trgaph1\\cellx100\\row`,
    "Repeated RTF row padding definitions differ.",
  ],
  [row("\\cellx100", "") + row("\\cellx200", ""), "RTF rows must have the same outer boundary."],
  [
    row("\\brdrs\\cellx100\\cellx200", "", ""),
    "Mixed RTF cell borders are outside this conversion.",
  ],
  [row("\\cellx100\\clmrg\\cellx200", "", ""), merge],
  [row("\\clmgf\\cellx100\\clmrg\\cellx200", "", "a"), merge],
  [row("\\clvmgf\\cellx100", "a") + row("\\clvmrg\\cellx100", "b"), continuation],
  [
    row("\\clvmgf\\cellx100", "") + row("\\cellx100", "") + row("\\clvmrg\\cellx100", ""),
    continuation,
  ],
  [row("\\clpadl60\\clpadfl3\\cellx100", ""), "Asymmetric RTF left/top cell padding needs a DOCX"],
  ["\\itap2 a", "Nested, floating or offset RTF tables are not implemented yet."],
  [`\\trowd${two}\\page`, "Page breaks within RTF cells are not implemented yet."],
  [`\\trowd${two}`, "Incomplete RTF document or table."],
])("refuses %s", (body, sentence) => {
  expect(() => read(body)).toThrow(sentence);
});

const repeated = (count: number, text: string) => Array.from({ length: count }, () => text);
/**
 * Edges one twip apart, from 1 up, as each must lie beyond the one before.
 */
const edges = (count: number) =>
  repeated(count, "")
    .map((_, i) => `\\cellx${i + 1}`)
    .join("");
const tableOf = (rows: number, look: string, columns: number) =>
  row(look, ...repeated(columns, "")).repeat(rows);

// For the columns of all rows, 51 comes from rows of 50 and 2 cells, so each row passes by itself
// and the shared grid fails.
test.each<[string, number, string, (count: number) => string]>([
  [
    "columns",
    50,
    "RTF row cell count or terminator differs.",
    (count) => tableOf(1, edges(count), count),
  ],
  [
    "columns of all rows",
    50,
    "RTF table column grid exceeds its limit.",
    (count) =>
      tableOf(1, `${edges(count - 2)}\\cellx999`, count - 1) +
      tableOf(1, "\\cellx998\\cellx999", 2),
  ],
  ["cells", 5_000, "RTF tables exceed 5,000 cells.", (count) => tableOf(count, "\\cellx1", 1)],
  [
    "places in all grids",
    20_000,
    "RTF table grid exceeds 20,000 slots.",
    (count) => {
      // 399 rows of 50 places make 19,950 with just 448 cells, which stays clear of the cell
      // limit.
      const wide = tableOf(1, edges(50), 50) + tableOf(398, "\\cellx50", 1);
      // The second table adds the last 50 or 51 places. Without \par its rows would join the first
      // table and fail for their different width.
      return `${wide}\\par${tableOf(count - 399 * 50, "\\cellx1", 1)}`;
    },
  ],
])("reads as many %s as allowed: %d", (_, most, sentence, make) => {
  read(make(most));
  expect(() => read(make(most + 1))).toThrow(sentence);
});
