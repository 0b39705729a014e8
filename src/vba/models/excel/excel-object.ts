// The objects of a workbook: where they stand in it, and nothing of what is there.

import type { WorkbookName } from "../../../workbook/model/workbook-name";
import type { VbaCellArea, VbaOfficeObject } from "../../host";
import { officeObject, type ObjectKind } from "../object-kinds";
import type { WorkbookRun } from "./workbook-run";

export type Axis = "rows" | "columns";

type ExcelObjects = {
  /** Has what stands without a worksheet before it. */
  globals: object;
  workbook: object;
  sheets: object;
  sheet: { sheet: number }; // zero-based, here and below
  range: VbaCellArea & { sheet: number };
  /** Whole rows or columns of a range. */
  dimension: { range: RangeObject; axis: Axis };
  /** All rows or columns of a worksheet. */
  sheetDimensions: { sheet: number; axis: Axis };
  format: { range: RangeObject; style: "font" | "interior" };
  sheetPageSetup: { sheet: number };
  worksheetFunctions: object;
  /** The names of a worksheet, or of the workbook. */
  excelNames: { sheet: number | undefined };
  /** The name is the very record of the model. */
  excelName: { definition: WorkbookName; deleted: boolean };
};

export type ExcelKind = keyof ExcelObjects;

export type ExcelObject<Kind extends ExcelKind = ExcelKind> = VbaOfficeObject & {
  readonly kind: Kind;
} & ExcelObjects[Kind];

export type RangeObject = VbaOfficeObject & { readonly kind: "range" } & ExcelObjects["range"];

export type ExcelObjectKind<Kind extends ExcelKind> = ObjectKind<WorkbookRun, ExcelObject<Kind>>;

export function excelObject<Kind extends ExcelKind>(
  kind: Kind,
  fields: ExcelObjects[Kind],
): ExcelObject<Kind> {
  return officeObject(kind, fields) as ExcelObject<Kind>;
}

export const isExcelObject = <Kind extends ExcelKind>(
  value: unknown,
  kind: Kind,
): value is ExcelObject<Kind> =>
  typeof value === "object" &&
  (value as VbaOfficeObject | null)?.tag === "office" &&
  (value as VbaOfficeObject).kind === kind;
