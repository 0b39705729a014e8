// Turns a summary into a workbook of its own that holds a real PivotTable, for programs
// that work with them: a worksheet with the two columns it was made from, and one with
// the summary. It is read from the source again, so it shows the values of this moment.

import type { OfficeFiles } from "../../../core/office/office-files";
import { NS } from "../../../core/office/office-xml";
import type { FormulaValue } from "../../../formula/types";
import { pivotSummary } from "../../analysis/pivot-summary";
import { rangeRows, type RangeRows } from "../../analysis/range-rows";
import { valueNames, valueText } from "../../analysis/value-text";
import type { PivotAggregate, PivotSource } from "../../model/analysis";
import type { WorkbookModel, WorksheetCell } from "../../model/workbook-model";
import { packWorkbook } from "../workbook-state";
import { attributeText } from "./worksheet-markup";
import { worksheetName } from "./worksheet-part";
import { freshWorkbook } from "./write-workbook";

const aggregates: readonly unknown[] = ["count", "average", "sum", "min", "max"];
const longestHeading = 255;
const longestLabel = 32_767;

/** One data row of the source. */
type Entry = { group: string; value: number };

type Headings = { group: string; value: string };

/** Gives the bytes of the new file. `sheetIndex` is that of the summary. */
export function exportExcelPivot(model: WorkbookModel, sheetIndex: number): Uint8Array {
  const { rows, source } = sourceRows(model, sheetIndex);
  const { headings, entries } = checkedEntries(rows, source);
  const labels = groupLabels(entries);
  const data: WorkbookModel = {
    kind: "workbook",
    sheets: [{ name: "Data", cells: dataCells(headings, entries) }],
  };
  const range = `A1:B${entries.length + 1}`;
  const { aggregate } = source;
  const summarised = pivotSummary(data, 0, range, { name: "Summary", aggregate });
  const { cells } = summarised.sheets[1]!;
  const caption = String(cells.B1!.value);
  checkCaption(caption, headings);

  const places = new Map([...labels.keys()].map((key, place) => [key, place]));
  const order = Array.from(places, (_, row) => places.get(groupKey(cells[`A${row + 2}`]!.value))!);
  const pivot = {
    headings,
    entries,
    labels: [...labels.values()],
    order,
    range,
    caption,
    aggregate,
  };
  return packWorkbook(withPivotTable(summarised, pivot));
}

// --- The source -------------------------------------------------------------

function sourceRows(model: WorkbookModel, sheetIndex: number) {
  const source = model.sheets[sheetIndex]?.pivotSource;
  const index = model.sheets.findIndex(({ name }) => name === source?.sheet);
  if (!source || index < 0) throw new Error("Choose a summary with an available source worksheet.");
  if (!aggregates.includes(source.aggregate))
    throw new Error("Choose a supported summary calculation.");
  const nameOf = valueNames(model, index, source.ref);
  // Days and rates are no texts, but have names.
  const rows = rangeRows(model, index, source.ref).map((row, at) =>
    row.map((value, column) => {
      if (at > 0 && column !== source.rowField) return value;
      const name = nameOf(value, at, column);
      return name === valueText(value) ? value : name;
    }),
  );
  return { source, rows };
}

function checkedEntries(
  [first = [], ...rows]: RangeRows,
  { rowField, valueField }: PivotSource,
): { headings: Headings; entries: Entry[] } {
  const [group, value] = [first[rowField], first[valueField]];
  if (
    !isWritten(group, longestHeading) ||
    !isWritten(value, longestHeading) ||
    groupKey(group) === groupKey(value)
  )
    throw new Error("Use two distinct text headings for the PivotTable.");
  const entries = rows.map((row) => ({ group: row[rowField], value: row[valueField] }));
  if (
    entries.length === 0 ||
    !entries.every(({ group, value }) => isWritten(group, longestLabel) && Number.isFinite(value))
  )
    throw new Error(
      "This PivotTable export needs a text group and a numeric value on every data row.",
    );
  return { headings: { group, value }, entries: entries as Entry[] };
}

function isWritten(value: FormulaValue | undefined, most: number): value is string {
  return typeof value === "string" && value.trim() !== "" && value.length <= most;
}

/** PivotTables don't tell "North" from "NORTH". */
function groupKey(label: unknown): string {
  return String(label).toUpperCase();
}

/** By key, in the order in which the groups first appear. */
function groupLabels(entries: readonly Entry[]): Map<string, string> {
  const labels = new Map<string, string>();
  for (const { group } of entries) {
    const key = groupKey(group);
    const known = labels.get(key);
    if (known === undefined) labels.set(key, group);
    else if (known !== group)
      throw new Error("Use consistent capitalization for each group before exporting.");
  }
  return labels;
}

function dataCells(headings: Headings, entries: readonly Entry[]): Record<string, WorksheetCell> {
  const cells: Record<string, WorksheetCell> = {
    A1: { value: headings.group, type: "text" },
    B1: { value: headings.value, type: "text" },
  };
  entries.forEach(({ group, value }, at) => {
    cells[`A${at + 2}`] = { value: group, type: "text" };
    cells[`B${at + 2}`] = { value, type: "number" };
  });
  return cells;
}

function checkCaption(caption: string, { group, value }: Headings) {
  const key = groupKey(caption);
  if (caption.length > longestHeading || key === groupKey(group) || key === groupKey(value))
    throw new Error(
      "Choose source headings distinct from the summary caption and at most 255 characters including its calculation.",
    );
}

// --- The package ------------------------------------------------------------

type Pivot = {
  headings: Headings;
  entries: readonly Entry[];
  labels: readonly string[]; // of the groups, as they first appear
  order: readonly number[]; // the groups' places in `labels`, as the summary lists them
  range: string; // of the source on the worksheet "Data"
  caption: string;
  aggregate: PivotAggregate;
};

const workbook = "xl/workbook.xml";
const cache = "xl/pivotCache/pivotCacheDefinition1.xml";
const records = "xl/pivotCache/pivotCacheRecords1.xml";
const table = "xl/pivotTables/pivotTable1.xml";

function withPivotTable(model: WorkbookModel, pivot: Pivot): OfficeFiles {
  const target = freshWorkbook(model);
  const add = (part: string, type: string, content: string) =>
    target.addTyped(
      part,
      `application/vnd.openxmlformats-officedocument.spreadsheetml.${type}+xml`,
      content,
    );
  add(records, "pivotCacheRecords", cacheRecords(pivot));
  add(cache, "pivotCacheDefinition", cacheDefinition(pivot));
  add(table, "pivotTable", pivotTable(pivot));
  const definition = "pivotCacheDefinition";
  target.relate(worksheetName(1), {
    id: "rIdPivot",
    type: "pivotTable",
    target: "../pivotTables/pivotTable1.xml",
  });
  target.relate(table, { type: definition, target: "../pivotCache/pivotCacheDefinition1.xml" });
  target.relate(cache, { type: "pivotCacheRecords", target: "pivotCacheRecords1.xml" });
  const id = target.relate(workbook, {
    id: "rIdPivotCache",
    type: definition,
    target: "pivotCache/pivotCacheDefinition1.xml",
  });

  const files = target.files();
  const caches = `<pivotCaches><pivotCache cacheId="1" r:id="${id}"/></pivotCaches>`;
  const text = Buffer.from(files.get(workbook)!).toString("utf8");
  files.set(workbook, Buffer.from(text.replace("</workbook>", `${caches}$&`)));
  return files;
}

function cacheRecords({ entries, labels }: Pivot): string {
  const places = new Map(labels.map((label, place) => [label, place]));
  const rows = entries.map(
    ({ group, value }) => `<r><x v="${places.get(group)}"/><n v="${value}"/></r>`,
  );
  return `<pivotCacheRecords xmlns="${NS.sheet}" count="${rows.length}">${rows.join("")}</pivotCacheRecords>`;
}

function cacheDefinition({ entries, labels, headings, range }: Pivot): string {
  const values = entries.map(({ value }) => value);
  const least = values.reduce((one, other) => Math.min(one, other));
  const most = values.reduce((one, other) => Math.max(one, other));
  const items = labels.map((label) => `<s v="${attributeText(label)}"/>`);
  return (
    `<pivotCacheDefinition xmlns="${NS.sheet}" xmlns:r="${NS.relationship}" r:id="rId1"` +
    ` createdVersion="3" refreshedVersion="3" recordCount="${entries.length}">` +
    `<cacheSource type="worksheet"><worksheetSource ref="${range}" sheet="Data"/></cacheSource>` +
    `<cacheFields count="2"><cacheField name="${attributeText(headings.group)}">` +
    `<sharedItems count="${items.length}">${items.join("")}</sharedItems></cacheField>` +
    `<cacheField name="${attributeText(headings.value)}">` +
    '<sharedItems containsSemiMixedTypes="0" containsString="0" containsNumber="1"' +
    ` containsInteger="${values.every(Number.isInteger) ? 1 : 0}" minValue="${least}" maxValue="${most}"/>` +
    "</cacheField></cacheFields></pivotCacheDefinition>"
  );
}

function pivotTable({ headings, order, caption, aggregate }: Pivot): string {
  const groups = order.length;
  const items = order.map((place) => `<item x="${place}"/>`);
  const rows = order.map((_, row) => `<i><x v="${row}"/></i>`);
  return (
    `<pivotTableDefinition xmlns="${NS.sheet}" name="TamwickPivot1" cacheId="1" dataCaption="Values"` +
    ` updatedVersion="3" createdVersion="3" rowHeaderCaption="${attributeText(headings.group)}">` +
    `<location ref="A1:B${groups + 2}" firstHeaderRow="1" firstDataRow="1" firstDataCol="1"/>` +
    '<pivotFields count="2"><pivotField axis="axisRow" showAll="0">' +
    `<items count="${groups + 1}">${items.join("")}<item t="default"/></items></pivotField>` +
    '<pivotField dataField="1" showAll="0"/></pivotFields>' +
    '<rowFields count="1"><field x="0"/></rowFields>' +
    `<rowItems count="${groups + 1}">${rows.join("")}<i t="grand"><x/></i></rowItems>` +
    '<colItems count="1"><i/></colItems>' +
    `<dataFields count="1"><dataField name="${attributeText(caption)}" fld="1" subtotal="${aggregate}"/></dataFields>` +
    '<pivotTableStyleInfo name="PivotStyleLight16" showRowHeaders="1" showColHeaders="1"/>' +
    "</pivotTableDefinition>"
  );
}
