// Font and Interior of a range. They read as its first cell looks.

import type { CellFormat } from "../../../workbook/model/workbook-model";
import { vbaFailure } from "../../runtime/values/failures";
import { longNumber } from "../../runtime/values/numbers";
import type { VbaValue } from "../../runtime/values/vba-value";
import { officeBoolean } from "../application";
import { hexColor, isMacroColor, macroColor, white } from "../colors";
import { members, ownerMembers, readOnly, type Member } from "../object-kinds";
import { firstCell } from "./cells";
import type { ExcelObject, ExcelObjectKind } from "./excel-object";
import type { WorkbookRun } from "./workbook-run";
import { cellValue, formatCells } from "./write-cells";

type LookMember = Member<WorkbookRun, ExcelObject<"format">>;

const underlined = 2;
const notUnderlined = -4142;

/** By style. Both kinds of object are one kind to macros. */
const looks: Record<ExcelObject<"format">["style"], ReadonlyMap<string, LookMember>> = {
  font: members({
    bold: look("bold", (value = false) => value as boolean, switchValue),
    italic: look("italic", (value = false) => value as boolean, switchValue),
    underline: look(
      "underline",
      (value) => longNumber(value ? underlined : notUnderlined),
      (value) => value === underlined || (value !== notUnderlined && switchValue(value)),
    ),
    size: look("size", (value = 11) => value as number, cellValue),
    name: look("font", (value = "Arial") => value as string, cellValue),
    color: look("color", (value = "#000000") => longNumber(rgb(value as string)), storedColor),
  }),
  interior: members({
    color: look("fill", (value) => longNumber(value ? rgb(value as string) : white), storedColor),
  }),
};

export const formatKind: ExcelObjectKind<"format"> = {
  members: members<WorkbookRun, ExcelObject<"format">>({
    ...ownerMembers,
    parent: readOnly((_run, { range }) => range),
  }),
  memberOf: ({ style }, name) => looks[style].get(name),
  refusal: (member, access) =>
    access === "read"
      ? vbaFailure("format.", member, " is not implemented.")
      : vbaFailure(
          "Unsupported formatting property. format.",
          member,
          " cannot be assigned in Tamwick yet.",
        ),
};

function look(
  field: keyof CellFormat,
  shown: (value: CellFormat[keyof CellFormat]) => VbaValue,
  stored: (value: VbaValue) => unknown,
): LookMember {
  return {
    read(run, { range }) {
      const cell = run.sheet(range.sheet)!.cells[firstCell(range)];
      return shown({ ...run.model.defaultFormat, ...cell?.format }[field]);
    },
    write(run, { range }, value) {
      const patch = { [field]: stored(value) } as CellFormat;
      formatCells(run, range, patch, () => run.editedUnchecked());
    },
  };
}

function switchValue(value: VbaValue): boolean {
  return officeBoolean(value, "Use a Boolean formatting value.");
}

const rgb = (color: string) => macroColor(color) ?? 0;

function storedColor(value: VbaValue): string {
  if (!isMacroColor(value)) throw vbaFailure("Use an RGB color.");
  return hexColor(value);
}
