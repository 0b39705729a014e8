// Checks the defined names of a workbook. They come from dialogs, macros and
// strangers' files; the first fault is thrown as a sentence for the user.

import { sheetQualifier } from "../../formula/formula-scanner";
import { identifierWhole, nameKey, reservedWorkbookName } from "../../formula/identifiers";
import { namedFormula } from "../../functions/named-formula";
import { namedCellReferences } from "../../formula/names/named-references";
import { isIntegerWithin, isRecord } from "../model/checks";
import type { WorkbookModel } from "../model/workbook-model";
import type { WorkbookName } from "../model/workbook-name";
import { namedRangeAddress } from "./named-range-address";

const mostNames = 200;
const longestName = 255;
const longestComment = 255;
const lastSourceName = 999;

type Unchecked = Record<string, unknown>;

/** Gives the workbook's names. The worksheets and tables must have been checked. */
export function validateNamedRanges(
  model: Pick<WorkbookModel, "sheets" | "namedRanges">,
): WorkbookName[] {
  // A model without the member has no names, but a member that is present and undefined is refused
  // below, as it is no array.
  const names: unknown = "namedRanges" in model ? model.namedRanges : [];
  if (!Array.isArray(names) || names.length > mostNames)
    throw new Error("Use up to 200 workbook names.");
  const sheets = new Set(model.sheets.map(({ name }) => nameKey(name)));
  const tables = model.sheets.flatMap(({ tables = [] }) => tables);
  // Table names share one space with the names of every scope, so a name that is limited to a
  // worksheet may not repeat one either.
  const taken = new Set(tables.map(({ name }) => nameKey(name)));
  const seen = new Set<string>();
  // Entries are checked in their order, so of two equal names the later one is reported.
  for (const entry of names as unknown[]) checkName(entry, sheets, taken, seen);
  return names as WorkbookName[];
}

/** Checks what a name may carry besides its name and its meaning. */
export function validateNameMetadata(entry: unknown): void {
  // Anything that is no record passes here; checkName then refuses it for having no name.
  if (!isRecord(entry)) return;
  if ("hidden" in entry && typeof entry.hidden !== "boolean")
    throw new Error("Invalid workbook name visibility.");
  if ("binaryDeleted" in entry && !isDeletedSlot(entry))
    throw new Error("Invalid deleted binary name slot.");
  if ("comment" in entry && !isComment(entry.comment))
    throw new Error("Use a workbook name comment up to 255 UTF-16 units.");
  if ("sourceNameId" in entry && !isIntegerWithin(entry.sourceNameId, 0, lastSourceName))
    throw new Error("Invalid imported workbook name identity.");
}

/**
 * A deleted slot carries exactly the formula =#NAME? and neither a range nor a comment. The flag
 * itself must be true, so a stored false is refused as well.
 */
function isDeletedSlot(entry: Unchecked): boolean {
  const hasMore = "ref" in entry || "comment" in entry;
  return entry.binaryDeleted === true && entry.formula === "=#NAME?" && !hasMore;
}

/**
 * With the u flag a complete pair counts as one character, so the pattern finds only lone halves.
 * An emoji passes and takes two of the 255 units.
 */
function isComment(value: unknown): boolean {
  return (
    typeof value === "string" && value.length <= longestComment && !/\p{Surrogate}/u.test(value)
  );
}

function checkName(
  entry: unknown,
  sheets: ReadonlySet<string>,
  taken: ReadonlySet<string>,
  seen: Set<string>,
) {
  validateNameMetadata(entry);
  const { name, scope, sheet, ref, formula } = isRecord(entry) ? entry : ({} as Unchecked);
  // A missing scope and an empty one give the same key, so both mean the workbook. Total for the
  // workbook and Total for Sales get different keys and can exist together.
  const key = typeof name === "string" ? nameKey(`${scope ?? ""}!${name}`) : "";
  if (
    typeof name !== "string" ||
    name.length > longestName ||
    !identifierWhole.test(name) ||
    reservedWorkbookName(name) ||
    seen.has(key) ||
    taken.has(nameKey(name))
  )
    throw new Error(
      "Use a unique name within its scope, beginning with a letter, underscore or backslash; avoid cell addresses and reserved names.",
    );
  const isSheet = (text: unknown) => typeof text === "string" && sheets.has(nameKey(text));
  // From here on the entry is surely a record, as anything else failed for want of a name;
  // otherwise "in" could throw a TypeError. A scope that is present but undefined is refused.
  if ("scope" in (entry as Unchecked) && scope !== "" && !isSheet(scope))
    throw new Error("Choose workbook scope or an existing worksheet.");
  seen.add(key);
  if (typeof sheet !== "string") throw new Error("Choose a worksheet for the name.");
  if ("formula" in (entry as Unchecked)) {
    if ("ref" in (entry as Unchecked))
      throw new Error("A name must refer to either a range or a formula.");
    checkNamedFormula(formula, isSheet(sheet), isSheet);
  } else if (ref !== "#REF!") {
    // Reached for every range but #REF!, whose worksheet may be gone together with its cells.
    if (!isSheet(sheet)) throw new Error("The named range worksheet is unavailable.");
    // Called only for the error it throws on a bad range; a missing ref ends here too.
    namedRangeAddress(ref);
  }
}

function checkNamedFormula(
  formula: unknown,
  hasSheet: boolean,
  isSheet: (name: unknown) => boolean,
) {
  // The formula is read before the worksheet is checked, so a fault in its text is reported first.
  const text = namedFormula(formula, { allowRelative: true });
  if (!hasSheet) throw new Error("The named formula worksheet is unavailable.");
  // Every reference must name an existing worksheet unless it is marked as relative to the
  // worksheet. One whose qualifier gives no sheet counts as unknown.
  for (const { qualifier, worksheetRelative } of namedCellReferences(text))
    if (!worksheetRelative && !isSheet(sheetQualifier(qualifier, 0)?.sheet))
      throw new Error("The named reference worksheet is unavailable.");
}
