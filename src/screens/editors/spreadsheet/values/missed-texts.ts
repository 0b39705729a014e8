// Texts that people read as values, such as an amount behind an apostrophe or the dates of another
// program. Totals and conditions pass over them, lookups and comparisons take them for words. So a
// formula is calculated once more with those values, and misses them if it then gives something else.

import { holdsNumber } from "../../../../calculation/cell-content";
import { entryNames } from "../../../../core/model/entry-names";
import { parseCellRef } from "../../../../formula/cell-address";
import { isSameName } from "../../../../formula/identifiers";
import { nodesOf, partsOf, withParts } from "../../../../formula/tree-nodes";
import type {
  Argument,
  ReferencedCell,
  ReferenceLocation,
  ScalarValue,
  WorksheetEngine,
} from "../../../../formula/types";
import { isSameNumber } from "../../../../formula/values/same-number";
import { worksheetFunctions } from "../../../../functions/families";
import { sheetPrefix } from "../../../../functions/lookup/address-function";
import { isPattern } from "../../../../functions/text/wildcards";
import type { WorksheetCell, WorksheetModel } from "../../../../workbook/model/workbook-model";
import { areasRead, type FormulaPlace, readableTree, valueOf } from "./formula-place";
import { meantValue } from "./meant-value";

/** Calculates with the values that texts mean, but for some that stay texts. */
export type MeaningEngine = (stay: StayingTexts) => WorksheetEngine;

/** Those that a formula seeks with a pattern, and those of a column. */
type StayingTexts = { patterns: readonly string[]; column?: string };

/** Texts of one column, or of the formula itself. */
type Texts = { column: string; names: readonly string[] };

/** The cells, or the texts that stand in the formula itself. */
export function missedTexts(
  place: FormulaPlace,
  tree: Argument,
  engineFor: MeaningEngine,
): string[] {
  if (textsRead(place, tree).length === 0) return [];
  const written = [...nodesOf(tree)].filter(readsTexts);
  const missed = [tree, ...written.flatMap(partsOf)].flatMap((part) => {
    const asked = withWrittenTexts(place, part);
    const texts = textsRead(place, asked);
    if (texts.length === 0 || asked.kind === "string") return [];
    const patterns = patternsIn(place, asked);
    const meantBut = (column?: string) => {
      const engine = engineFor({ patterns, ...(column !== undefined && { column }) });
      // In brackets, it isn't the formula whose result is known.
      return valueOf({ ...place, engine }, { kind: "group", value: asked });
    };
    const meant = meantBut();
    if (isSameToPeople(place, valueOf(place, part), meant)) return [];
    const decisive = texts.filter(({ column }) => !isSameToPeople(place, meantBut(column), meant));
    return decisive.length > 0 ? decisive : texts;
  });
  return allNames(missed);
}

/** Each once. A formula often reads the same long list several times. */
function allNames(texts: readonly Texts[]): string[] {
  const columns = new Map<string, readonly string[]>();
  for (const { column, names } of texts) {
    const known = columns.get(column) ?? names;
    columns.set(column, known === names ? names : [...new Set([...known, ...names])]);
  }
  return [...columns.values()].flat();
}

/** Whether it takes texts as they are written, as LEFT and "&" do. */
function readsTexts(node: Argument): boolean {
  if (node.kind === "call") return worksheetFunctions.get(node.name)?.readsTexts ?? false;
  return node.kind === "binary" && node.operator === "&";
}

/** The same with what such functions give in place of them. */
function withWrittenTexts(place: FormulaPlace, part: Argument): Argument {
  const made = new Map<Argument, Argument>();
  for (const node of [...nodesOf(part)].reverse()) {
    const parts = partsOf(node).map((each) => made.get(each)!);
    made.set(node, readsTexts(node) ? literal(valueOf(place, node)) : withParts(node, parts));
  }
  return made.get(part)!;
}

function literal(value: ScalarValue): Argument {
  if (typeof value === "string") return { kind: "string", value };
  if (typeof value === "boolean") return { kind: "boolean", value };
  const size: Argument = { kind: "number", value: Math.abs(value) };
  return value < 0 ? { kind: "unary", operator: "-", value: size } : size;
}

/** With which the formula seeks texts. */
function patternsIn(place: FormulaPlace, part: Argument): string[] {
  return [...nodesOf(part)].flatMap((node) => {
    const value = node.kind === "string" || node.kind === "cell" ? valueOf(place, node) : "";
    return isPattern(value) ? String(value).replace(/^(<>|=)/, "") : [];
  });
}

function isSameToPeople({ engine }: FormulaPlace, one: ScalarValue, other: ScalarValue): boolean {
  if (one === "Calculation paused" || other === "Calculation paused") return true;
  const [first, second] = [one, other].map((value) =>
    typeof value === "string" ? (meantValue(value, engine.date1904) ?? value) : value,
  );
  return typeof first === "number" && typeof second === "number"
    ? isSameNumber(first, second)
    : first === second;
}

function textsRead(place: FormulaPlace, part: Argument): Texts[] {
  const { date1904 } = place.engine;
  const written = [...nodesOf(part)].flatMap((node) =>
    node.kind === "string" && meantValue(node.value, date1904) !== undefined
      ? `"${node.value}"`
      : [],
  );
  const texts = areasRead(place, part).flatMap((area) => textsIn(place, area));
  return written.length > 0 ? [{ column: "", names: written }, ...texts] : texts;
}

function textsIn({ model, engine, sheet: own }: FormulaPlace, area: ReferenceLocation): Texts[] {
  const { start, end } = area;
  const sheet = model.sheets.find(({ name }) => isSameName(name, area.sheet))!;
  return textColumns(engine.forSheet(sheet.name), sheet, sheet === own).flatMap(
    ({ column, col, rows, names }) => {
      if (col < start.col || col > end.col) return [];
      const read = names.filter((_, at) => rows[at]! >= start.row && rows[at]! <= end.row);
      if (read.length === 0) return [];
      return { column, names: read.length === names.length ? names : read };
    },
  );
}

/** For `StayingTexts`. */
export function columnOf({ sheet, address }: ReferencedCell): string {
  return sheetPrefix(sheet) + address.replace(/\d+$/, "");
}

type TextColumn = Texts & { col: number; rows: number[]; names: string[] };

const knownColumns = new WeakMap<WorksheetEngine, readonly TextColumn[]>();

/** Where the cells of a worksheet hold such texts. */
function textColumns(
  engine: WorksheetEngine,
  { name: sheet, cells }: WorksheetModel,
  isOwn: boolean,
): readonly TextColumn[] {
  const known = knownColumns.get(engine);
  if (known) return known;
  const columns = new Map<number, TextColumn>();
  const prefix = isOwn ? "" : sheetPrefix(sheet);
  for (const address of entryNames(cells)) {
    const text = textIn(cells[address]!, address, engine);
    if (text === undefined || meantValue(text, engine.date1904) === undefined) continue;
    const { row, col } = parseCellRef(address)!;
    let found = columns.get(col);
    if (!found) {
      found = { column: columnOf({ sheet, address }), col, rows: [], names: [] };
      columns.set(col, found);
    }
    found.rows.push(row);
    found.names.push(prefix + address);
  }
  const all = [...columns.values()];
  knownColumns.set(engine, all);
  return all;
}

/** Also what LEFT and its like give. Other formulas are too many to calculate them for this. */
function textIn(cell: WorksheetCell, address: string, engine: WorksheetEngine): string | undefined {
  const { formula, value, type } = cell;
  if (formula) {
    const tree = readableTree(formula);
    const result = tree && readsTexts(tree) && engine.evaluateForDisplay(formula, address);
    return typeof result === "string" ? result : undefined;
  }
  const isText = type === "text" || (type === undefined && !holdsNumber(cell));
  return isText && typeof value === "string" ? value : undefined;
}
