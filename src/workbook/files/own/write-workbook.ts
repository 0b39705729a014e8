// Writes a workbook as a file that any spreadsheet program opens. It also carries the
// exact model, so that reading it back loses nothing.

import { createWorksheetEngine } from "../../../calculation/worksheet-engine";
import { allAtOnce, type Steps } from "../../../core/model/steps";
import { NewPackage } from "../../../core/office/new-package";
import { NS } from "../../../core/office/office-xml";
import { dataRange, getColIndex } from "../../../formula/cell-address";
import { rangesOverlap } from "../../../formula/cell-area";
import { RangeReader } from "../../analysis/range-rows";
import type { RuleFormat } from "../../model/data-rules";
import type { WorkbookModel, WorksheetModel } from "../../model/workbook-model";
import { usualColumnWidth, usualRowHeight } from "../../model/worksheet-dimensions";
import { type ValidWorkbookOptions, validationSteps } from "../../validate-workbook";
import { mostResultText } from "../formula-result";
import { addWorkbookState, packWorkbook } from "../workbook-state";
import { writeAnalysisParts } from "./analysis-parts";
import { CellStyles } from "./cell-styles";
import { sheetDataRulesXml } from "./data-rules";
import { namedRangesXml } from "./defined-names";
import { filterXml, sheetFilter } from "./filters";
import { writeCellNoteParts } from "./notes";
import { worksheetPrintPropertiesXml, worksheetPrintXml } from "./print-markup";
import { sheetDataXml, type WorkbookWriting } from "./sheet-data";
import { attributeText } from "./worksheet-markup";
import { worksheetName, worksheetPart } from "./worksheet-part";

const office = "application/vnd.openxmlformats-officedocument.spreadsheetml";
const workbook = "xl/workbook.xml";

/** At most 10 MiB. */
export function writeWorkbook(model: WorkbookModel): Uint8Array {
  const files = freshWorkbook(model).files();
  addWorkbookState(files, model);
  return packWorkbook(files);
}

/** All parts but the one with the exact model, which has to be added last. */
export function freshWorkbook(model: WorkbookModel): NewPackage {
  return allAtOnce(packageSteps(model));
}

/** The same with pauses. */
export function* packageSteps(
  model: WorkbookModel,
  known?: ValidWorkbookOptions,
): Steps<NewPackage> {
  const { sheets } = model;
  const calculated = yield* validationSteps(model, known);
  const target = new NewPackage();
  target.relate("", { id: "rId1", type: "officeDocument", target: workbook });
  target.addTyped(workbook, `${office}.sheet.main+xml`, workbookPart(model));
  sheets.forEach((_, index) =>
    target.relate(workbook, {
      id: `rId${index + 1}`,
      type: "worksheet",
      target: worksheetName(index).replace("xl/", ""),
    }),
  );
  target.relate(workbook, { id: "rIdStyles", type: "styles", target: "styles.xml" });

  // Today's date may be another since it was calculated.
  const calculator = createWorksheetEngine(model, sheets[0]!.name, { after: calculated });
  const reader = new RangeReader(model, calculator);
  const analysis = writeAnalysisParts(target, model, reader);
  const notes = writeCellNoteParts(target, model);
  const after = reader.calculator; // what the charts needed is not calculated again
  const ruleFormats: RuleFormat[] = [];
  const writing: WorkbookWriting = {
    sheets,
    styles: new CellStyles(model.defaultFormat),
    calculator: createWorksheetEngine(model, sheets[0]!.name, { after }),
    roomForResults: mostResultText,
  };
  for (const [index, sheet] of sheets.entries()) {
    yield;
    const part = worksheetPart({
      sheetPr: worksheetPrintPropertiesXml(sheet),
      sheetViews: sheetViews(sheet),
      sheetFormatPr: defaultSizes(sheet),
      cols: columnWidths(sheet),
      sheetData: sheetDataXml(sheet, writing),
      autoFilter: filterXml(sheetFilter(sheet)),
      mergeCells: mergedCells(sheet),
      ...sheetDataRulesXml(sheet, ruleFormats, sheets),
      printOptions: worksheetPrintXml(sheet),
      ...analysis[index],
      ...notes[index],
    });
    target.addTyped(worksheetName(index), `${office}.worksheet+xml`, part);
  }
  target.addTyped("xl/styles.xml", `${office}.styles+xml`, writing.styles.part(ruleFormats));
  return target;
}

function workbookPart(model: WorkbookModel): string {
  const sheets = model.sheets.map(
    ({ name }, index) =>
      `<sheet name="${attributeText(name)}" sheetId="${index + 1}" r:id="rId${index + 1}"/>`,
  );
  return (
    `<?xml version="1.0" encoding="UTF-8"?><workbook xmlns="${NS.sheet}" xmlns:r="${NS.relationship}">` +
    (model.date1904 ? '<workbookPr date1904="1"/>' : "") +
    `<sheets>${sheets.join("")}</sheets>${namedRangesXml(model)}` +
    '<calcPr calcMode="auto" fullCalcOnLoad="1" forceFullCalc="1"/></workbook>'
  );
}

function sheetViews({ freezeTopRow }: WorksheetModel): string {
  const pane = '<pane ySplit="1" topLeftCell="A2" activePane="bottomLeft" state="frozen"/>';
  return `<sheetViews><sheetView workbookViewId="0">${freezeTopRow ? pane : ""}</sheetView></sheetViews>`;
}

function defaultSizes(sheet: WorksheetModel): string {
  const {
    defaultRowHeight = usualRowHeight,
    defaultColumnWidth = usualColumnWidth,
    defaultRowHeightManual,
  } = sheet;
  return (
    `<sheetFormatPr defaultRowHeight="${defaultRowHeight}" defaultColWidth="${defaultColumnWidth}"` +
    `${defaultRowHeightManual ? ' customHeight="1"' : ""}/>`
  );
}

function columnWidths({ columnWidths }: WorksheetModel): string {
  const columns = Object.entries(columnWidths || {})
    .map(([letters, width]) => ({ column: getColIndex(letters) + 1, width }))
    .sort((one, other) => one.column - other.column)
    .map(
      ({ column, width }) =>
        `<col min="${column}" max="${column}" width="${width}" customWidth="1"/>`,
    );
  return columns.length > 0 ? `<cols>${columns.join("")}</cols>` : "";
}

/** A table has no merged cells: programs take a file that says otherwise for damaged. */
function mergedCells({ merges, tables = [] }: WorksheetModel): string {
  const tableRanges = tables.map(({ ref }) => dataRange(ref));
  const entries = (merges || [])
    .filter((merge) => !tableRanges.some((table) => rangesOverlap(table, dataRange(merge))))
    .map((merge) => `<mergeCell ref="${merge}"/>`);
  return entries.length > 0
    ? `<mergeCells count="${entries.length}">${entries.join("")}</mergeCells>`
    : "";
}
