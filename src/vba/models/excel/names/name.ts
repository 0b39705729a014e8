// A name of the workbook. Its object holds the very record of the model, which goes on to
// be the current one when the name changes.

import { renameWorkbookDefinition } from "../../../../workbook/edits/names/rename-name";
import type { WorkbookName } from "../../../../workbook/model/workbook-name";
import { findNamedRange, nameScope } from "../../../../workbook/names/find-name";
import { namedReference } from "../../../../workbook/names/named-reference";
import { validateNamedRanges } from "../../../../workbook/names/validate-names";
import { VbaError } from "../../../runtime/values/failures";
import { longNumber } from "../../../runtime/values/numbers";
import type { VbaValue } from "../../../runtime/values/vba-value";
import { members, type Member } from "../../object-kinds";
import { referredRange } from "../addressing";
import type { ExcelObject, ExcelObjectKind, RangeObject } from "../excel-object";
import { withMacroErrors } from "../../macro-errors";
import type { WorkbookRun } from "../workbook-run";
import {
  canonicalNameFormula,
  displayedNameFormula,
  nameSheetQualifier,
  r1c1NameFormula,
} from "./definition";
import { allNames, ownerOf, scopeOf } from "./name-list";
import { nameText, qualifiedName } from "./name-text";
import { assertMacroType, changeNames, nameKeyOf, visibility } from "./names";

type NameObject = ExcelObject<"excelName">;
type NameMember = Member<WorkbookRun, NameObject>;

const longestComment = 255; // UTF-16 units
const mostComments = 200;
const noMacroType = -4142;

/** The record, as long as the workbook has it. */
function recordOf({ model }: WorkbookRun, { definition, deleted }: NameObject): WorkbookName {
  // Membership goes by object identity, not by spelling, so an object whose record has been
  // swapped out without being handed the new one fails here just like a deleted one.
  if (deleted || !model.namedRanges?.includes(definition))
    throw new VbaError(438, "Object doesn't support this property or method");
  return definition;
}

/**
 * Both directions go through recordOf first, so the callbacks can count on a record that is in the
 * current list. The non-null assertions and indexOf calls further down rest on this.
 */
function property(
  read: (run: WorkbookRun, entry: WorkbookName) => VbaValue,
  write?: (run: WorkbookRun, entry: WorkbookName, value: VbaValue) => void,
): NameMember {
  return {
    read: (run, name) => read(run, recordOf(run, name)),
    write(run, name, value) {
      // Looked up before the check for a writer, so that a deleted name reports its own error even
      // for a read-only property such as Index.
      const entry = recordOf(run, name);
      if (!write) throw new VbaError(438);
      write(run, entry, value);
    },
  };
}

/**
 * A workbook-wide name has the empty scope, which leaves the bare name: "B" stays "B", while the
 * Rate of Sheet1 reads as "Sheet1!Rate".
 */
const fullName = property((_run, entry) => {
  const scope = nameScope(entry);
  return (scope && nameSheetQualifier(scope)) + entry.name;
}, rename);

/**
 * The A1 text depends on the active cell, because relative references in it move along with that
 * cell. The same name can therefore read differently after another cell is selected.
 */
const definition = property(
  ({ activeCell }, entry) => displayedNameFormula(entry, activeCell),
  (run, entry, value) => redefine(run, entry, value, false),
);

/**
 * Offsets such as R[-1]C[-1] read the same from anywhere, so reading needs no active cell; writing
 * still goes through redefine, which passes one.
 */
const r1c1Definition = property(
  (_run, entry) => r1c1NameFormula(entry),
  (run, entry, value) => redefine(run, entry, value, true),
);

/**
 * Reading raises 1004, but assigning raises 438, since no writer is given.
 */
const unavailable = property(() => {
  throw new VbaError(1004);
});

export const nameKind: ExcelObjectKind<"excelName"> = {
  members: members<WorkbookRun, NameObject>({
    application: property((run) => run.application),
    creator: property((run) => run.creator),
    parent: property((run, entry) => ownerOf(run, nameScope(entry))),
    name: fullName,
    namelocal: fullName,
    refersto: definition,
    referstolocal: definition,
    value: definition,
    referstor1c1: r1c1Definition,
    referstor1c1local: r1c1Definition,
    referstorange: property(referredCells),
    visible: property(
      (_run, { hidden }) => !hidden,
      (run, entry, value) => {
        // The flag is taken out rather than set to false, so a visible name carries no hidden key
        // at all.
        const { hidden: _, ...rest } = entry;
        replace(run, entry, visibility(value) ? rest : { ...rest, hidden: true });
      },
    ),
    comment: property((_run, { comment = "" }) => comment, writeComment),
    index: property((run, entry) => longNumber(allNames(run).indexOf(entry) + 1)),
    macrotype: property(
      () => longNumber(noMacroType),
      (_run, _entry, value) => assertMacroType(value),
    ),
    category: unavailable,
    categorylocal: unavailable,
    shortcutkey: unavailable,
    delete: { call: deleteName },
  }),
  value: (run, name) => displayedNameFormula(recordOf(run, name), run.activeCell),
  // Objects fetched separately count as one when they hold the same record, which is what makes
  // kept Is Names("Area") true after a rename.
  isSame: (one, other) => one.definition === other.definition,
  refusal: () => new VbaError(438),
};

/**
 * Puts the changed record at the place of the old one without validating the list again. That
 * suits the hidden flag and the comment; a new name or formula has to be validated first, as
 * redefine does. The entry must be in the list: with(-1, …) would overwrite the last name.
 */
function replace(run: WorkbookRun, entry: WorkbookName, changed: WorkbookName): void {
  const names = run.model.namedRanges!;
  changeNames(run, names.with(names.indexOf(entry), changed));
}

/**
 * With Sheet1 active and a Rate both there and in the workbook, writing "=9" through the
 * workbook's name changes Sheet1's record and leaves the other alone. A name with a scope of its
 * own is never redirected.
 */
function redefine(run: WorkbookRun, name: WorkbookName, value: VbaValue, isR1c1: boolean): void {
  const { model, activeCell } = run;
  const active = scopeOf(run, run.activeSheet);
  // Where the active worksheet has a name of its own, that one is meant.
  const entry = nameScope(name) ? name : (findNamedRange(model, active, name.name) ?? name);
  // Taken from the redirected entry, not from the name that was passed in. A workbook-wide name
  // has no scope, so references without a sheet are read against the active one.
  const sheet = nameScope(entry) || active;
  const formula = canonicalNameFormula(model, { value, sheet, isR1c1, origin: activeCell });
  // The old ref has to go, or the record would hold both a range and the new formula.
  const { ref: _, ...rest } = entry;
  const changed = { ...rest, sheet, formula };
  const names = model.namedRanges!;
  const namedRanges = names.with(names.indexOf(entry), changed);
  // Checked on a copy of the model before anything is stored, so a refused formula leaves the
  // names as they were.
  validateNamedRanges({ ...model, namedRanges });
  changeNames(run, namedRanges);
}

function rename(run: WorkbookRun, entry: WorkbookName, value: VbaValue): void {
  const { sheet, name } = qualifiedName(value);
  // A qualifier may repeat the present scope but not move the name elsewhere. "Sheet2!a" is
  // refused for a workbook-wide name, whose scope is empty; without a qualifier the scope simply
  // stays.
  if (sheet !== undefined && sheet.toLowerCase() !== nameScope(entry).toLowerCase())
    throw new VbaError(1004);
  const edited = () => {
    run.tick();
    run.edited();
  };
  const renamed = withMacroErrors(/limit|exceeds/i, () =>
    renameWorkbookDefinition(run.model, entry, name, edited),
  );
  // A whole model comes back, not just a list of names, because formulas that use the name are
  // rewritten too: =Total*2 becomes =Everything*2.
  run.replaceModel(renamed);
}

function writeComment(run: WorkbookRun, entry: WorkbookName, value: VbaValue): void {
  const comment = nameText(value).slice(0, longestComment);
  // With the u flag a complete pair counts as one character, so this matches only a lone half.
  // After 254 letters, an emoji of two units is cut in the middle at 255 and ends here.
  if (/\p{Surrogate}/u.test(comment))
    throw new VbaError(5, "The name comment would split a Unicode character.");
  const { comment: _, ...rest } = entry;
  // An empty text removes the comment from the record, and reading then falls back to "".
  replace(run, entry, comment ? { ...rest, comment } : rest);
}

/** A name that is added again gets its comment back. */
function deleteName(run: WorkbookRun, name: NameObject, args: readonly VbaValue[]): VbaValue {
  if (args.length > 0) throw new VbaError(450);
  const entry = recordOf(run, name);
  if (entry.comment) {
    const { comments } = run;
    const key = nameKeyOf(entry);
    // The keys come in the order in which they were first inserted, so the first is the oldest.
    const [oldest] = comments.keys();
    // A key that is already kept is overwritten and needs no room. Only a new one at the limit of
    // 200 pushes out the oldest.
    if (!comments.has(key) && comments.size >= mostComments) comments.delete(oldest!);
    comments.set(key, entry.comment);
  }
  changeNames(
    run,
    run.model.namedRanges!.filter((one) => one !== entry),
  );
  // Set once the list has changed. From then on recordOf refuses this object, so n.Name after
  // n.Delete gives 438.
  name.deleted = true;
  return undefined;
}

// --- Ranges ---------------------------------------------------------------------

/** The range that a name stands for, as the active cell sees it. */
export function referredCells(run: WorkbookRun, entry: WorkbookName): RangeObject {
  const { model, activeCell } = run;
  const scope = nameScope(entry);
  // A worksheet's name is resolved from its own sheet, a workbook-wide one from whichever sheet is
  // active, so the range found for the latter may change with the active sheet.
  const caller = scope || scopeOf(run, run.activeSheet);
  const use = { caller, qualified: false };
  return withMacroErrors(undefined, () =>
    referredRange(run, namedReference(model, scope, entry.name, undefined, activeCell, use)),
  );
}
