// The fills of a range. They give a new workbook, of which the range's worksheet takes
// its cells, so a fill that fails changes nothing.

import { areaText } from "../../../formula/cell-area";
import { autoFillTypes } from "../../../workbook/fill/autofill-types";
import { autoFillWorksheet } from "../../../workbook/fill/autofill-worksheet";
import { fillWorksheet, type FillDirection } from "../../../workbook/fill/fill-worksheet";
import { flashFillWorksheet } from "../../../workbook/fill/flash-fill-worksheet";
import type { WorkbookModel } from "../../../workbook/model/workbook-model";
import { coerceNumeric } from "../../runtime/values/conversions";
import { VbaError } from "../../runtime/values/failures";
import type { VbaValue } from "../../runtime/values/vba-value";
import type { Member } from "../object-kinds";
import { rectangle } from "./cells";
import { vbaDataSeries } from "./data-series";
import { isExcelObject, type RangeObject } from "./excel-object";
import { withMacroErrors } from "../macro-errors";
import type { WorkbookRun } from "./workbook-run";

type RangeMember = Member<WorkbookRun, RangeObject>;

export const fillMembers: Record<string, RangeMember> = {
  filldown: fill("down"),
  fillup: fill("up"),
  fillleft: fill("left"),
  fillright: fill("right"),
  autofill: { call: autoFill, takes: ["destination", "type"] },
  flashfill: {
    call(run, range, args) {
      if (args.length > 0) throw new VbaError(450);
      const { model, sheet, area, progress } = target(run, range);
      const filled = withMacroErrors(
        /exceeds|limit/i,
        () => flashFillWorksheet(model, sheet, area, progress).model,
      );
      return takeCells(run, range, filled);
    },
  },
  dataseries: {
    call(run, range, args) {
      const { model, sheet, area, progress } = target(run, range);
      return takeCells(run, range, vbaDataSeries(model, sheet, area, args, progress.onCell));
    },
    takes: ["rowcol", "type", "date", "step", "stop", "trend"],
  },
};

function fill(direction: FillDirection): RangeMember {
  return {
    call(run, range, args) {
      if (args.length > 0) throw new VbaError(450);
      const { model, sheet, area, progress } = target(run, range);
      return takeCells(run, range, fillWorksheet(model, sheet, area, direction, progress));
    },
  };
}

function autoFill(run: WorkbookRun, range: RangeObject, args: readonly VbaValue[]): VbaValue {
  const [destination, type] = args;
  if (args.length < 1 || args.length > 2 || destination === undefined) throw new VbaError(450);
  if (!isExcelObject(destination, "range")) throw new VbaError(13);
  if (destination.sheet !== range.sheet)
    throw new VbaError(1004, "AutoFill destination must be on the same worksheet.");
  const chosen = autoFillTypes[coerceNumeric("long", type).value];
  if (!chosen) throw new VbaError(1004, "Choose a valid AutoFill type.");
  const { model, sheet, area, progress } = target(run, range);
  const whole = areaText(rectangle(destination));
  const filled = withMacroErrors(/not implemented|not supported|not qualified|exceeds|limit/i, () =>
    autoFillWorksheet(model, sheet, area, whole, { type: chosen.key, ...progress }),
  );
  return takeCells(run, range, filled);
}

function target(run: WorkbookRun, range: RangeObject) {
  const onCell = () => {
    run.tick();
    run.editedCell();
  };
  const progress = { onCell, onWork: run.tick };
  return { model: run.model, sheet: range.sheet, area: areaText(rectangle(range)), progress };
}

function takeCells(run: WorkbookRun, { sheet }: RangeObject, { sheets }: WorkbookModel): undefined {
  const { cells } = sheets[sheet]!;
  if (cells !== run.sheet(sheet)!.cells) run.changeSheet(sheet, { cells });
}
