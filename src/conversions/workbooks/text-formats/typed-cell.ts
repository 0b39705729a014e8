import { typedValue } from "../../../workbook/edits/cells/typed-value";
import type { GridCell } from "../grid-workbook";

/** A text of a table, read as if somebody typed it into a cell. */
export function typedCell(text: string): GridCell {
  const { value, code } = typedValue(text) ?? {};
  if (value === undefined) return { type: "text", value: text };
  if (typeof value === "boolean") return { type: "boolean", value };
  return { type: "number", value: Number(value), ...(code && { formatCode: code }) };
}
