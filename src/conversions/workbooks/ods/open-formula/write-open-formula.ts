// Writes formulas as OpenDocument stores them, such as of:=SUM([.A1:.B2];5). Every operation
// stands in parentheses, so that no program can read it in another order.

import { checkedTree } from "../../../../functions/formula-policy";
import { pointText } from "../../../../formula/formula-text";
import { structuredReference, tableReferenceRange } from "../../../../formula/table-references";
import type { CellPoint, FormulaAstNode } from "../../../../formula/types";
import type { WorkbookModel } from "../../../../workbook/model/workbook-model";
import { findNamedRange, nameScope } from "../../../../workbook/names/find-name";
import { isSameName } from "../../../../formula/identifiers";
import { openFormulaName } from "./function-names";

type OpenFormulaPlace = {
  model: WorkbookModel;
  sheet: string; // of the cell, or the one that a name belongs to
  cell?: string; // for table references
  nameDefinition?: boolean;
};

const mostNodes = 8_192;
const deepestNode = 128;

export function writeOpenFormula(formula: string, place: OpenFormulaPlace): string {
  return `of:=${new FormulaWriter(place).text(checkedTree(formula), 0)}`;
}

class FormulaWriter {
  readonly #place: OpenFormulaPlace;
  #nodes = 0;

  constructor(place: OpenFormulaPlace) {
    this.#place = place;
  }

  text(node: FormulaAstNode, depth: number): string {
    if (++this.#nodes > mostNodes || depth > deepestNode)
      throw new Error("OpenDocument formula exceeds its supported size.");
    const below = (inner: FormulaAstNode) => this.text(inner, depth + 1);
    switch (node.kind) {
      case "number":
        return String(node.value);
      case "string":
        return `"${node.value.replaceAll('"', '""')}"`;
      case "boolean":
        return node.value ? "TRUE()" : "FALSE()";
      case "error":
        return node.value;
      case "missing":
        return "";
      case "group": {
        const inner = below(node.value);
        // Operations have theirs already. More would be added with each export and import.
        return node.value.kind === "binary" ? inner : `(${inner})`;
      }
      case "unary":
        return node.operator === "%"
          ? `(${below(node.value)})%`
          : `${node.operator}(${below(node.value)})`;
      case "binary":
        return `(${below(node.left)}${node.operator}${below(node.right)})`;
      case "call":
        return `${openFormulaName(node.name.toUpperCase())}(${node.args.map(below).join(";")})`;
      case "cell":
        return reference(node.sheet, node.point);
      case "range":
        return reference(node.lastWorksheetRelative ? "" : node.sheet, node.first, node.last);
      case "name":
        return this.#name(node.name, node.sheet);
      case "structured":
        return this.#table(node.value);
    }
  }

  #name(name: string, written: string | undefined): string {
    const { model, sheet, nameDefinition } = this.#place;
    // In the definition of a name, a plain name means the whole workbook's.
    const meant = findNamedRange(model, written ?? (nameDefinition ? "" : sheet), name);
    const known = meant?.name ?? name;
    // Other programs know a worksheet's name only before names of its own.
    const isGlobal = meant && nameScope(meant) === "";
    if (isGlobal && findNamedRange(model, sheet, name) === meant) return known;
    const owner = isGlobal ? (written ?? this.#globalOwner(name)) : written;
    return owner === undefined ? known : `${quoted(owner)}.${known}`;
  }

  /** Where a worksheet has a name of its own, another one without leads to the workbook's. */
  #globalOwner(name: string): string {
    const { model } = this.#place;
    const hidesIt = (sheet: string) =>
      model.namedRanges?.some(
        (entry) => isSameName(entry.name, name) && isSameName(nameScope(entry), sheet),
      );
    const owner = model.sheets.find((sheet) => !hidesIt(sheet.name));
    if (!owner)
      throw new Error(
        "ODS cannot preserve this global name binding because every worksheet has a local shadow. Keep the XLSX original.",
      );
    return owner.name;
  }

  /** The table's cells as they are now. */
  #table(text: string): string {
    const { model, sheet, cell = "A1" } = this.#place;
    const found = tableReferenceRange(model.sheets, sheet, cell, structuredReference(text)!);
    const locked = { lockColumn: true, lockRow: true };
    return reference(found.sheet, { ...found.start, ...locked }, { ...found.end, ...locked });
  }
}

function reference(sheet: string | undefined, first: CellPoint, last?: CellPoint): string {
  if (sheet === "")
    throw new Error(
      "ODS export of worksheet-relative names is not implemented yet. Keep the XLSX original.",
    );
  const start = (sheet === undefined ? "." : `$${quoted(sheet)}.`) + pointText(first);
  return `[${start}${last ? `:.${pointText(last)}` : ""}]`;
}

/** A worksheet's name as OpenDocument writes it in formulas and addresses. */
export function quoted(sheet: string): string {
  return `'${sheet.replaceAll("'", "''")}'`;
}
