// Which texts a formula passes over, though they stand for numbers: among those that it adds up or
// counts, and where a condition asks for a number or a date.

import { areasRead, readableTree } from "../../../../calculation/areas-read";
import { formulaExpressionText } from "../../../../formula/formula-text";
import { isSameName } from "../../../../formula/identifiers";
import { nodesOf } from "../../../../formula/tree-nodes";
import type { Argument, WorksheetEngine } from "../../../../formula/types";
import { sheetPrefix } from "../../../../functions/lookup/address-function";
import { typedValue } from "../../../../workbook/edits/cells/typed-value";
import { enteredTexts, missing } from "./entered-texts";
import type { SheetValues } from "./sheet-values";

/** One sentence on the formula in this cell; mostly the empty text. */
export function remarkOnTexts(
  { model, sheet: own }: Pick<SheetValues, "model" | "sheet">,
  engine: WorksheetEngine,
  address: string,
): string {
  const textsIn = (part: Argument, areAddedUp: boolean) =>
    areasRead(engine, address, part).flatMap((area) => {
      const sheet = model.sheets.find(({ name }) => isSameName(name, area.sheet))!;
      const prefix = sheet === own ? "" : sheetPrefix(sheet.name);
      const texts = enteredTexts({ model, sheet }, area, { areAddedUp });
      return texts.map((text) => ({ ...text, address: prefix + text.address }));
    });
  const asksForNumber = (condition: Argument) => {
    const value = engine.evaluateForDisplay(`=${formulaExpressionText(condition)}`, address);
    const [, limit] = /^[<>]=?([^<=>].*)/.exec(String(value)) ?? [];
    return typeof value === "number" || (limit && typedValue(limit, model));
  };
  const tree = readableTree(own.cells[address]?.formula ?? "");
  const missed = [...(tree ? nodesOf(tree) : [])].flatMap((node) => {
    const { numbers, conditions } = partsOf(node);
    return [
      ...numbers.flatMap((part) => textsIn(part, true)),
      ...conditions
        .filter(({ condition }) => asksForNumber(condition))
        .flatMap(({ cells }) => textsIn(cells, false)), // 101 also finds the text
    ];
  });
  const names = new Set(missed.map((text) => text.address));
  return missing(
    [...names],
    "this formula",
    missed.every(({ canBeEntered }) => canBeEntered),
  );
}

type Parts = {
  numbers: readonly Argument[];
  conditions: readonly { cells: Argument; condition: Argument }[];
};

const totals = /^(SUM|AVERAGE|COUNT|MIN|MAX|PRODUCT|MEDIAN|SUMPRODUCT)$/;
const conditionalTotals = /^(SUM|AVERAGE|COUNT)IF(S?)$/;

function partsOf(node: Argument): Parts {
  const [name, args] = node.kind === "call" ? [node.name, node.args] : ["", []];
  if (totals.test(name)) return { numbers: args, conditions: [] };
  const [, kind, takesSeveral] = conditionalTotals.exec(name) ?? [];
  if (!kind) return { numbers: [], conditions: [] };
  const isFirst = kind !== "COUNT" && takesSeveral; // the range that is added up
  const tested = isFirst ? args.slice(1) : args;
  const conditions = tested.flatMap((cells, at) => {
    const condition = tested[at + 1];
    return at % 2 === 0 && condition ? { cells, condition } : [];
  });
  const added = isFirst ? args[0] : (args[2] ?? args[0]);
  return { numbers: kind !== "COUNT" && added ? [added] : [], conditions };
}
