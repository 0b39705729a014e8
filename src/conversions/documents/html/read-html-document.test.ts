/*
 * Feeds short pieces of HTML to `readHtmlDocument` and checks what comes out in three ways: as
 * lines of text made by `documentLines`, as the attributes of a table node, or as the message of
 * the error thrown. The groups go from running text to table grids, table looks, refused tables
 * and the limits of a page. Many sources leave out end tags, rows and table bodies, so they count
 * on the parser to fill these in as HTML prescribes.
 */
import { expect, test } from "vitest";
import { documentLines } from "../testing/document-lines";
import { readHtmlDocument } from "./read-html-document";

/** What stands in the body of a page. */
const read = (source: string, options?: { availableTwips: number }) =>
  documentLines({ doc: readHtmlDocument(`<!doctype html>${source}`, options) });

/**
 * Grids add up to the width a table is fitted to: 9360 by default, so three equal columns are 3120
 * each. A table inside a cell gets only the cell's width, hence 2340 twice within a column of
 * 4680.
 */
const whole = (grid: number[], more = "") =>
  `(table wordTableGrid=${JSON.stringify(grid)} wordTableWidth={"kind":"percent","value":100} wordTableAutoFit=true wordTableBorderMode=single-auto${more})`;

// Each case holds its title, the source and one expected line per block. An empty string is a
// paragraph without text, and ↵ is a break within one. A break that ends a paragraph adds no line,
// so `b<br><br>` keeps one of its two.
test.each([
  [
    "formatting inside formatting",
    "<p>one <b>two <i>three</i></b>",
    ["one [bold: two ][bold italic: three]"],
  ],
  ["one mark for equal ones", "<p><b><strong>a</strong></b>", ["[bold: a]"]],
  [
    "all marks",
    "<p><em>a</em><u>b</u><s>c</s><sup>d</sup><sub>e</sub>",
    ["[italic: a][underline: b][strike: c][superscript: d][subscript: e]"],
  ],
  [
    "the text of what it doesn't know",
    "<center><a href=x>a</a> <custom-tag>b</custom-tag></center><dl><dt>c",
    ["a b", "c"],
  ],
  [
    "blocks in whatever stands around them",
    "<header><font><h1>a</h1><b><p>b</p></b>\n<x-y>c<div>d</div>e</x-y></font></header>f<hr>g",
    ["# a", "[bold: b]", "c", "d", "e", "f", "g"],
  ],
  [
    "tables in whatever stands around them",
    "<center><font>a<table><td>b</table></font><span><table><td>c</table></span>d</center>",
    ["a", whole([9360]), "| b |", whole([9360]), "| c |", "d"],
  ],
  ["text between blocks", "<p>a</p> b <p></p> \n <br><h2>c</h2>", ["a", "b", "", "", "## c"]],
  [
    "blank lines once, as browsers show them",
    "<p><br></p><div><br></div><p>a<br></p><p>b<br><br></p><pre>c\n</pre>",
    ["", "", "a", "b↵", "c"],
  ],
  [
    "lists and quotes as paragraphs",
    "<ul><li>a<li>b</ul><blockquote><p>c</blockquote>",
    ["a", "b", "c"],
  ],
  [
    "no text that a tracked change of our own deleted, but the changes of others",
    `<p><del style="color:#a62b36">9</del><del style="color:#a62b36;text-decoration:line-through">8</del>12 days, <del>€ 5</del><ins>€ 6</ins>`,
    ["12 days, [strike: € 5][underline: € 6]"],
  ],
  ["no control characters", "<p>a\x04b\fc\x05</p>\f", ["ab c"]],
  [
    "white space as browsers count it",
    "<h1>\n  Two\n  lines </h1> <p> a<b> b </b> <i> c</i> <br>\n d &nbsp; e",
    ["# Two lines", "a[bold:  b ][italic: c]↵d \u00a0 e"],
  ],
  [
    "white space that the page keeps",
    `<pre>a\n  b</pre><p style="white-space:pre-wrap">c  d<span style="white-space: normal">  e</span><div style="white-space:pre-line">f  g\n h</div>`,
    ["a\n  b", "c  d e", "f g↵h"],
  ],
  ["nothing hidden", `<p>a<span style="display:none">b</span><p hidden>c`, ["a"]],
  [
    "nothing that isn't text",
    "<title>a</title><p>b<script>c</script><svg><text>d</text></svg><video>e</video>",
    ["b"],
  ],
  [
    "what a form holds, which may be the whole page",
    "<form><h1>a</h1><p>b</form>c",
    ["# a", "b", "c"],
  ],
  ["nothing of a table without cells", "a<table><tbody><tr></tr></table>b", ["a", "b"]],
])("reads %s", (_, source, lines) => {
  expect(read(source)).toEqual(lines);
});

// The sources stand inside one table. Column widths are only proportions here: 100 pixels are 75
// points, which next to 150 points makes 1 to 2, or 3120 and 6240 of 9360. Padding comes out in
// points, so 4px 8px gives 3 and 6.
test.each([
  [
    "spans",
    "<tr><th colspan=2>a<td>b<tr><td rowspan=2>c<td>d<td>e<tr><td colspan=2>f",
    [
      whole([3120, 3120, 3120]),
      "| (header) {colspan=2} a | b |",
      "| {rowspan=2} c | d | e |",
      "| {colspan=2} f |",
    ],
  ],
  [
    "a span to the end of the body",
    "<tbody><tr><td rowspan=0>a<td>b<tr><td>c<tr><td>d<tfoot><tr><td>e<td>f",
    [whole([4680, 4680]), "| {rowspan=3} a | b |", "| c |", "| d |", "| e | f |"],
  ],
  [
    "column widths",
    '<colgroup><col width=100><col style="width:150pt"></colgroup><td>a<td>b',
    [whole([3120, 6240]), "| a | b |"],
  ],
  [
    "widths and counts that say nothing",
    '<col><col style="width: auto !important"><td colspan="">a<td>b',
    [whole([4680, 4680]), "| a | b |"],
  ],
  [
    "columns that share the width",
    '<col width="1*"><col width="3*"><td>a<td>b',
    [whole([2340, 7020]), "| a | b |"],
  ],
  [
    "padding",
    '<td style="padding:4px 8px">a<td style="PADDING-LEFT: 2pt">b',
    [
      whole([4680, 4680]),
      '| {wordCellMargins={"top":3,"right":6,"bottom":3,"left":6}} a | {wordCellMargins={"left":2}} b |',
    ],
  ],
  [
    "tables in cells",
    "<td>a<td><p>b<table><td>c<td>",
    [whole([4680, 4680]), `| a | b / ${whole([2340, 2340])} / | c |  | |`],
  ],
])("reads tables with %s", (_, table, lines) => {
  expect(read(`<table>${table}</table>`)).toEqual(lines);
});

/**
 * What a table with one column gets when it says nothing of its look. The cases below name only
 * what differs from this.
 */
const usual = {
  wordTableGrid: [9360],
  wordTableWidth: { kind: "percent", value: 100 },
  wordTableAutoFit: true,
  wordTableBorderMode: "single-auto",
};
// The grid is in twips, 20 to a point: 600 pixels are 450 points, or 9000. A width in the style
// wins over the attribute, so one inch gives 1440 although 600 is stated as well.
test.each<[string, object]>([
  ["width=600", { wordTableGrid: [9000], wordTableWidth: { kind: "points", value: 450 } }],
  ['style="width:50%"', { wordTableGrid: [4680], wordTableWidth: { kind: "percent", value: 50 } }],
  [
    'width=600 style="width:1in"',
    { wordTableGrid: [1440], wordTableWidth: { kind: "points", value: 72 } },
  ],
  ['style="table-layout:fixed"', { wordTableAutoFit: false }],
  ['style="--word-table-border: none"', { wordTableBorderMode: "none" }],
  ['style="--word-table-border: 0.5pt solid #000000"', { wordTableBorderMode: "single-black" }],
])("reads a table with %s", (attributes, look) => {
  const [table] = readHtmlDocument(`<table ${attributes}><td>`).content!;
  expect(table?.attrs).toEqual({ ...usual, ...look });
});

// The opening tag is put before each source, so those that begin with an end tag close an empty
// table, which is dropped, and open one with attributes. The long sources go just past a limit:
// 2,501 declarations of four characters are 10,004, and 101 rows of 50 cells are 5,050. The title
// is cut to 60 characters to keep these readable.
test.each([
  "<caption>a</caption><td>",
  '<td style="color:red;color:blue">',
  '<td style="padding:1pt;padding:1pt">',
  '<td style="color">',
  `<td style="${"a:b;".repeat(2_501)}">`,
  "<td colspan=51>",
  "<td colspan=+1>",
  "<tr><td rowspan=2>",
  "<thead><tr><td rowspan=2></thead><tr><td>",
  "<tr><td><td rowspan=2><tr><td colspan=2>",
  "<col><col width=70><td><td>",
  "<col width=25%><col width=70%><td><td>",
  "<col width=25%><col width=70><td><td>",
  "<col width=10 span=2><td>",
  "</table><table style=width:600><td>",
  "</table><table style=width:0><td>",
  "</table><table style=width:21in><td>",
  "</table><table style=table-layout:inherit><td>",
  "</table><table style=writing-mode:vertical-rl><td>",
  `<tr><td>`.repeat(5_001),
  `<tr>${"<td>".repeat(50)}`.repeat(101),
  "<td><table>".repeat(18) + "<td>",
])("refuses the table %.60s", (table) => {
  expect(() => read(`<table>${table}`)).toThrow(
    "Unsupported or inconsistent HTML table. The original is unchanged.",
  );
});

// Elements count towards depth as well: page, html and body take 0 to 2, so 61 divs reach 63, the
// paragraph 64 and its text 65, one too deep. The rows of two and three cells get past the placing
// of cells, which takes the widest row as the number of columns.
test.each([
  [
    "This nested HTML table cannot be converted inside inline content.",
    "<span>a<table><td></table>b",
  ],
  ["Table rows must cover the same columns without gaps.", "<table><tr><td><td><tr><td><td><td>"],
  // The page, html, body and the text are four more.
  ["This web document is too complex.", `${"<p>".repeat(39_997)}a`],
  ["This web document is too complex.", `${"<div>".repeat(61)}<p>a`],
  ["This web document exceeds the editable text limit.", "a".repeat(4 * 1024 * 1024 + 1)],
])("refuses: %s", (sentence, source) => {
  // A string given to `toThrow` needs to be only part of the message, so the sentences can leave
  // out how it ends.
  expect(() => read(source)).toThrow(sentence);
});

test("reads pages up to the limits", () => {
  // With the four further nodes this is exactly 40,000.
  expect(read(`${"<p>".repeat(39_996)}a`)).toHaveLength(39_996);
  // Elements with a single child cost nothing unless they are paragraphs or headings, so each
  // repeat counts two nodes, the letter and the break, and not four.
  expect(read("<b><i>a</i></b><br>".repeat(19_998))[0]).toMatch(/^\[bold italic: a\]↵/);
  expect(read(`${"<div>".repeat(60)}<p>a`)).toEqual(["a"]);
  expect(read("a".repeat(4 * 1024 * 1024))).toHaveLength(1);
});
