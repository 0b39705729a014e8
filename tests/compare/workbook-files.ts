// Our workbook files in other programs. Opening them here reads the exact model and none
// of this, so only LibreOffice and openpyxl show what is wrong with the rest.

import sharp from "sharp";
import { parseLargeXml } from "../../src/core/office/xml/bounded-xml";
import type { XmlElement } from "../../src/core/office/xml/xml-tree";
import { exportExcelPivot } from "../../src/workbook/files/own/export-pivot";
import { writeWorkbook } from "../../src/workbook/files/own/write-workbook";
import { chartColours } from "../../src/workbook/look/chart-picture";
import type { WorkbookModel, WorksheetCell } from "../../src/workbook/model/workbook-model";
import { sampleWorkbook } from "../../src/workbook/testing/sample-workbook";
import { check } from "./lib/check";
import { convertedByLibreOffice, firstPage, inPython } from "./lib/other-programs";
import { cellValues, recalculated } from "./lib/recalculated";

const model = sampleWorkbook();
const file = writeWorkbook(model);

// ── Values ───────────────────────────────────────────────────────────────────

/** One worksheet of formulas of many kinds over those of the sample. */
function withFormulas(): WorkbookModel {
  const formulas = [
    "=SUM(Sales!B2:B4)*Rate",
    "='Bob''s rules'!A3&\" \"&'Bob''s rules'!B3",
    "=SUM(Orders[[Amount]:[Tax]])",
    '=TEXTJOIN("-",TRUE,Orders[Region])',
    "=IFS(COUNTA(Orders[Region])=3,0.1+0.2)",
    '=INDEX(Orders[Amount],MATCH("South",Orders[Region],0))',
    "=SUBTOTAL(109,'Bob''s rules'!A2:A6)",
    "=Größter_Preis/3",
    "=DATE(2024,2,29)",
    "=NA()",
    '="""<&>"""',
    "=1>2",
    "=Z99",
  ];
  const cells: Record<string, WorksheetCell> = {};
  formulas.forEach((formula, at) => (cells[`A${at + 1}`] = { formula }));
  return { ...model, sheets: [...model.sheets, { name: "Formulas", cells }] };
}

const calculated = withFormulas();
const isFormula = (sheet: string, address: string) =>
  !!calculated.sheets.find(({ name }) => name === sheet)!.cells[address]?.formula;
const formulaValues = (values: ReturnType<typeof cellValues>) =>
  [...values].flatMap(([sheet, cells]) =>
    [...cells]
      .filter(([address]) => isFormula(sheet, address))
      .map(([address, value]) => [sheet, address, rounded(value)]),
  );
const rounded = (value: unknown) =>
  typeof value === "number" ? Number(value.toPrecision(14)) : value;
check(
  "LibreOffice calculates the values that we stored",
  formulaValues(recalculated(calculated)),
  formulaValues(cellValues(writeWorkbook(calculated), calculated)),
);

// ── What openpyxl reads ──────────────────────────────────────────────────────

const read = inPython(
  `import warnings
warnings.simplefilter("ignore")
book = openpyxl.load_workbook(path)
sales, rules, analysis, summary = book
print(json.dumps([
  [sales["A1"].font.b, sales["A1"].font.color.rgb, sales["A1"].fill.fgColor.rgb, sales["B1"].alignment.horizontal],
  [sales["B3"].font.name, sales["B3"].font.sz, sales["B3"].number_format, sales["C3"].number_format],
  [sales["A2"].comment.author, sales["A2"].comment.text, sales.freeze_panes, str(sales.merged_cells)],
  [sales.column_dimensions["A"].width, sales.row_dimensions[1].height, sales.print_area, sales.print_title_rows],
  [rules.auto_filter.ref, rules.row_dimensions[2].hidden, rules.row_dimensions[3].hidden],
  [len(rules.data_validations.dataValidation), len(rules.conditional_formatting)],
  [analysis.tables["Orders"].column_names, [type(chart).__name__ for chart in analysis._charts]],
  [name.name for name in book.defined_names.definedName],
]))`,
  file,
  "xlsx",
);
check(
  "openpyxl reads looks, notes, sizes, rules, tables, charts and names",
  JSON.parse(read.printed),
  [
    [true, "FFffffff", "FF285D9A", "right"],
    ["Courier New", 9.5, "0.00%", 'yyyy-mm-dd" at "hh:mm'],
    ["Ann", "Fresh?\nYes.", "A2", "F1:H1 F2:G2"],
    [24, 30, ["$A$1:$H$20"], "$1:$2"],
    ["A1:B6", true, false],
    [6, 3],
    [
      ["Region", "Amount", "Tax"],
      ["BarChart", "LineChart", "PieChart"],
    ],
    ["Prices", "Rate", "Rate", "Größter_Preis", "Cell_above", "Deleted"],
  ],
);

// ── What LibreOffice keeps ───────────────────────────────────────────────────

/** Every element of that name, as its name and the attributes asked for. */
function found(root: XmlElement, name: string, ...attributes: string[]): string[][] {
  const entries: string[][] = [];
  const visit = (element: XmlElement) => {
    if (element.name === name)
      entries.push(
        attributes.map(
          (wanted) => element.attributes.find(({ name }) => name === wanted)?.value ?? "",
        ),
      );
    for (const child of element.children) if (child.kind === "element") visit(child);
  };
  visit(root);
  return entries;
}

const opened = (workbook: Uint8Array) =>
  parseLargeXml(convertedByLibreOffice(workbook, "xlsx", "fods"), "OpenDocument").root;
const kept = opened(file);
check(
  "LibreOffice keeps the filter with its conditions",
  found(kept, "table:filter-condition", "table:field-number", "table:operator", "table:value"),
  [
    ["0", ">=", "0"],
    ["1", "!empty", ""],
  ],
);
check(
  "it has the rows hidden by that filter",
  found(kept, "table:table-row", "table:visibility").filter(([value]) => value),
  [["filter"], ["filter"]],
);
check(
  "it knows the entry checks",
  found(kept, "table:content-validation", "table:condition").flat().sort(),
  [
    "of:cell-content-is-decimal-number() and cell-content()>1.5",
    'of:cell-content-is-in-list("Rome";"Oslo";"Bern & more")',
    "of:cell-content-is-in-list([.$B$2:.$B$6])",
    "of:cell-content-is-whole-number() and cell-content-is-between(-10,100)",
    "of:cell-content-text-length()<=8",
    "of:is-true-formula([.F2]<>[.A2])",
  ],
);
const pivot = opened(exportExcelPivot(model, 3));
check(
  "it opens an exported summary as a pivot table",
  [
    found(pivot, "table:data-pilot-table", "table:target-range-address"),
    found(pivot, "table:data-pilot-field", "table:source-field-name", "table:function"),
  ],
  [
    [["Summary.A1:Summary.B4"]],
    [
      ["Region", "auto"],
      ["Amount", "sum"],
    ],
  ],
);

// ── What a page shows ────────────────────────────────────────────────────────

/** Filled cells, two kinds of conditional formats, filtered rows, and charts below them. */
function colourful(): WorkbookModel {
  const cells: Record<string, WorksheetCell> = {
    I1: { value: "Points", type: "text", format: { fill: "#12ab34" } },
  };
  for (let row = 2; row <= 7; row++) {
    cells[`I${row}`] = { value: row, type: "number" };
    cells[`J${row}`] = { value: row, type: "number", format: row > 5 ? { fill: "#ff00ff" } : {} };
  }
  const charts = (["bar", "line", "pie"] as const).map((type) => ({
    type,
    name: `${type} chart`,
    ref: "I1:J7",
  }));
  return {
    kind: "workbook",
    sheets: [
      {
        name: "Colours",
        cells,
        charts,
        conditionalFormats: [
          { ref: "I2:I3", operator: "lessThan", values: ["4"], format: { fill: "#ab3412" } },
          { ref: "I4:I5", kind: "formula", formula: "=I4>3", format: { fill: "#3412ab" } },
        ],
        autoFilter: { ref: "I1:J7", columns: [{ column: 8, operator: "lessThan", values: ["6"] }] },
        printSetup: { scaling: { mode: "fit", wide: 1, tall: 1 } },
      },
    ],
  };
}

const page = firstPage(convertedByLibreOffice(writeWorkbook(colourful()), "xlsx", "pdf"));
const { data } = await sharp(page).removeAlpha().raw().toBuffer({ resolveWithObject: true });
const pixels = new Map<string, number>();
for (let at = 0; at < data.length; at += 3) {
  const colour = `#${data.subarray(at, at + 3).toString("hex")}`;
  pixels.set(colour, (pixels.get(colour) ?? 0) + 1);
}
const isShown = (colour: string) => (pixels.get(colour) ?? 0) >= 20;
check("the fill of a cell is on the page", isShown("#12ab34"), true);
check("so are those of conditional formats", ["#ab3412", "#3412ab"].filter(isShown), [
  "#ab3412",
  "#3412ab",
]);
check("rows that the filter hides are not", isShown("#ff00ff"), false);
check(
  "columns, lines and slices have the colours of our own pictures",
  chartColours.slice(0, 4).filter(isShown),
  chartColours.slice(0, 4),
);
