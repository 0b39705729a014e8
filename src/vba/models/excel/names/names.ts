// The Names collection of the workbook, and that of each worksheet.

import type { WorkbookName } from "../../../../workbook/model/workbook-name";
import { findNamedRange, nameScope } from "../../../../workbook/names/find-name";
import { validateNamedRanges } from "../../../../workbook/names/validate-names";
import { coerceNumeric } from "../../../runtime/values/conversions";
import { VbaError, vbaFailure } from "../../../runtime/values/failures";
import { longNumber } from "../../../runtime/values/numbers";
import { roundEven } from "../../../runtime/values/ratios";
import { isVbaNull, type VbaValue } from "../../../runtime/values/vba-value";
import { members, readOnly } from "../../object-kinds";
import { excelObject, type ExcelObject, type ExcelObjectKind } from "../excel-object";
import { withMacroErrors } from "../../macro-errors";
import type { WorkbookRun } from "../workbook-run";
import { canonicalNameFormula } from "./definition";
import { namesOf, ownerOf, scopeOf } from "./name-list";
import { nameText, qualifiedName } from "./name-text";

type Names = ExcelObject<"excelNames">;

/**
 * One kind serves both collections: without a sheet it is the workbook's, with one it is that
 * worksheet's. Names(1) and Names.Item(1) run the same lookup.
 */
export const namesKind: ExcelObjectKind<"excelNames"> = {
  members: members<WorkbookRun, Names>({
    application: readOnly((run) => run.application),
    creator: readOnly((run) => run.creator),
    parent: readOnly((_run, { sheet }) =>
      sheet === undefined ? excelObject("workbook", {}) : excelObject("sheet", { sheet }),
    ),
    count: { read: (run, names) => longNumber(namesOf(run, names).length) },
    item: { call: nameItem, takes: ["index"] },
    add: {
      // The order of the list below fixes the positions that addName reads: refersto is 1,
      // referstolocal 7, and the two R1C1 forms 9 and 10. Moving an entry means changing the
      // numbers there as well.
      call: (run, { sheet }, args) => addName(run, sheet, args),
      takes: [
        ...["name", "refersto", "visible", "macrotype", "shortcutkey", "category"],
        ...["namelocal", "referstolocal", "categorylocal", "referstor1c1", "referstor1c1local"],
      ],
    },
  }),
  call: nameItem,
  takes: ["index"],
  items: (run, names) =>
    namesOf(run, names).map((entry) => {
      // Each name costs a tick, so looping over a long list counts as work of the macro.
      run.tick();
      return run.nameObject(entry);
    }),
  isSame: (one, other) => one.sheet === other.sheet,
  refusal: () => new VbaError(438),
};

// --- Item -----------------------------------------------------------------------

function nameItem(run: WorkbookRun, names: Names, args: readonly VbaValue[]): VbaValue {
  if (args.length !== 1) throw new VbaError(450);
  const [index] = args;
  // Numbers are positions and everything else is read as a name.
  if (typeof index !== "number") return run.nameObject(namedItem(run, names, index));
  if (!Number.isFinite(index)) throw new VbaError(13);
  // Halves go to the even neighbour, then the count from 1 becomes one from 0: 2.5 gives 2 and so
  // entry 1. Zero gives -1, where an array holds nothing, and ends as error 9.
  const entry = namesOf(run, names)[roundEven(index) - 1];
  if (!entry) throw new VbaError(9);
  return run.nameObject(entry);
}

/**
 * In the workbook's collection the qualifier, or else the active sheet, says where to look from,
 * and a workbook-wide name is found when that sheet has none. A worksheet's collection searches
 * its own names alone and ignores the qualifier.
 */
function namedItem(run: WorkbookRun, names: Names, index: VbaValue): WorkbookName {
  const { sheet, name } = qualifiedName(index);
  const found =
    names.sheet === undefined
      ? findNamedRange(run.model, sheet ?? scopeOf(run, run.activeSheet), name)
      : namesOf(run, names).find((entry) => entry.name.toLowerCase() === name.toLowerCase());
  // A record marked binaryDeleted stays in the model but counts as missing here.
  if (!found || found.binaryDeleted) throw new VbaError(1004);
  return found;
}

// --- Add ------------------------------------------------------------------------

/** `owner` is the worksheet whose collection it is called on. */
export function addName(
  run: WorkbookRun,
  owner: number | undefined,
  args: readonly VbaValue[],
): VbaValue {
  if (args.length > 11) throw new VbaError(450);
  // The two gaps are refersto and referstolocal, which are picked by position further down.
  const [given, , visible, macroType, shortcutKey, category, nameLocal, , categoryLocal] = args;
  if (given === undefined && nameLocal === undefined) throw new VbaError(13);
  const { sheet, name } = qualifiedName(given ?? nameLocal);
  // Called on a worksheet, that sheet is the scope whatever qualifier the name has.
  const scope = owner === undefined ? newScope(run, sheet, name) : scopeOf(run, owner);
  if (macroType !== undefined) assertMacroType(macroType);
  // An empty string passes as if the argument had been left out.
  if ([shortcutKey, category, categoryLocal].some((value) => value !== undefined && value !== ""))
    throw vbaFailure("Macro shortcut and category metadata are not implemented yet.");

  // The first one given wins, so an A1 definition beats an R1C1 one when both are there.
  const place = [1, 7, 9, 10].find((at) => args[at] !== undefined);
  if (place === undefined) throw new VbaError(1004);
  const { model, activeCell, activeSheet } = run;
  // A workbook-wide name still needs a sheet for references that name none, and takes the active
  // one.
  const seenFrom = scope || scopeOf(run, activeSheet);
  const formula = canonicalNameFormula(model, {
    value: args[place],
    sheet: seenFrom,
    isR1c1: place >= 9,
    origin: activeCell,
  });
  // Leaving the argument out means visible. It has to be tested first, because visibility turns
  // undefined into false.
  const isHidden = visible !== undefined && !visibility(visible);
  // An empty scope spreads to nothing, so a workbook-wide record has no scope key.
  const entry: WorkbookName = {
    name,
    sheet: seenFrom,
    formula,
    ...(scope && { scope }),
    ...(isHidden && { hidden: true }),
  };
  return run.nameObject(storeName(run, entry));
}

/** A new definition of the name that the active worksheet sees takes its place. */
function newScope(run: WorkbookRun, sheet: string | undefined, name: string): string {
  if (sheet === undefined) {
    const seen = findNamedRange(run.model, scopeOf(run, run.activeSheet), name);
    return seen ? nameScope(seen) : "";
  }
  const owner = ownerOf(run, sheet);
  if (owner.kind !== "sheet") throw new VbaError(1004);
  return scopeOf(run, (owner as ExcelObject<"sheet">).sheet);
}

/** Replaces the name of that scope, which leaves its comment, or adds a new one. */
function storeName(run: WorkbookRun, entry: WorkbookName): WorkbookName {
  const names = run.model.namedRanges ?? [];
  const key = nameKeyOf(entry);
  const at = names.findIndex((one) => nameKeyOf(one) === key);
  const prior = names[at];
  // The comment of a living record comes before the one that deleteName has put aside under the
  // same key.
  const comment = prior?.comment ?? run.comments.get(key);
  const stored: WorkbookName = {
    ...entry,
    ...(comment !== undefined && { comment }),
    ...(prior?.sourceNameId !== undefined && { sourceNameId: prior.sourceNameId }),
  };
  const model = {
    ...run.model,
    namedRanges: prior ? names.with(at, stored) : [...names, stored],
  };
  // Checked while the new list is still a copy, so a refused name changes nothing. The test on
  // prior above matters too: with(-1, …) would overwrite the last name instead of adding one.
  withMacroErrors(/limit|up to 200/i, () => validateNamedRanges(model));
  changeNames(run, model.namedRanges);
  return stored;
}

/** The list must have been checked. */
export function changeNames(run: WorkbookRun, namedRanges: WorkbookName[]): void {
  run.tick();
  run.edited();
  run.replaceModel({ ...run.model, namedRanges });
}

/**
 * Names are equal regardless of case, within one scope. The JSON pair keeps the two parts apart,
 * where plain joining would make "a" + "bc" and "ab" + "c" the same key. A workbook-wide Rate
 * gives ["","rate"].
 */
export function nameKeyOf(entry: WorkbookName): string {
  return JSON.stringify([nameScope(entry).toLowerCase(), entry.name.toLowerCase()]);
}

// --- Arguments ------------------------------------------------------------------

const noMacro = [3, -4142];

/**
 * Accepts just the two listed values and stores neither of them, so the property keeps reading
 * -4142.
 */
export function assertMacroType(value: VbaValue): void {
  if (!noMacro.includes(coerceNumeric("long", value).value))
    throw vbaFailure("Excel 4 macro/function names are not supported by the VBA runtime.");
}

/**
 * Null is an error, an undefined value is False, and a finite number other than 0 is True. Text
 * must be "true" or "false" in whatever case; "1" as text is a type mismatch.
 */
export function visibility(value: VbaValue): boolean {
  if (isVbaNull(value)) throw new VbaError(94);
  if (value === undefined) return false;
  if (typeof value === "boolean") return value;
  if (typeof value === "number" && Number.isFinite(value)) return value !== 0;
  const text = nameText(value).toLowerCase();
  if (text !== "true" && text !== "false") throw new VbaError(13);
  return text === "true";
}
