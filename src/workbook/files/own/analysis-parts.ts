// Adds the tables and charts of a workbook to its package. Summaries need nothing here:
// they are ordinary cells.

import type { NewPackage } from "../../../core/office/new-package";
import { chartData } from "../../analysis/chart-data";
import { RangeReader } from "../../analysis/range-rows";
import { valueText } from "../../analysis/value-text";
import type { WorkbookModel, WorksheetModel } from "../../model/workbook-model";
import { chartPart, drawingPart } from "./charts";
import { tableFilter } from "./filters";
import { tablePart } from "./tables";
import { worksheetName, type WorksheetElements } from "./worksheet-part";

const office = "application/vnd.openxmlformats-officedocument";

/** Gives the elements by which each worksheet refers to them. */
export function writeAnalysisParts(
  target: NewPackage,
  model: WorkbookModel,
  reader = new RangeReader(model),
): WorksheetElements[] {
  let tables = 0;
  let charts = 0;
  return model.sheets.map((sheet, index) => ({
    tableParts: writeTables(sheet, index),
    drawing: writeCharts(sheet, index),
  }));

  function writeTables(sheet: WorksheetModel, index: number): string {
    const entries = (sheet.tables ?? []).map((table) => {
      const id = ++tables;
      const part = `xl/tables/table${id}.xml`;
      const headings = reader.read(index, table.ref)[0]!.map(valueText);
      const filter = tableFilter(sheet, table);
      target.addTyped(
        part,
        `${office}.spreadsheetml.table+xml`,
        tablePart(id, table, { headings, filter }),
      );
      return `<tablePart r:id="${relate(index, `rIdTable${id}`, "table", part)}"/>`;
    });
    if (entries.length === 0) return "";
    return `<tableParts count="${entries.length}">${entries.join("")}</tableParts>`;
  }

  function writeCharts(sheet: WorksheetModel, index: number): string {
    if (!sheet.charts?.length) return "";
    const drawing = `xl/drawings/drawing${index + 1}.xml`;
    const placed = sheet.charts.map((chart) => {
      const id = ++charts;
      const part = `xl/charts/chart${id}.xml`;
      const data = chartData(model, index, chart, reader);
      target.addTyped(part, `${office}.drawingml.chart+xml`, chartPart(chart, sheet.name, data));
      const relationship = target.relate(drawing, {
        id: `rId${id}`,
        type: "chart",
        target: `../charts/chart${id}.xml`,
      });
      return { id, relationship, title: chart.name };
    });
    target.addTyped(drawing, `${office}.drawing+xml`, drawingPart(placed));
    return `<drawing r:id="${relate(index, "rIdDrawing", "drawing", drawing)}"/>`;
  }

  function relate(index: number, id: string, type: string, part: string): string {
    return target.relate(worksheetName(index), { id, type, target: part.replace("xl/", "../") });
  }
}
