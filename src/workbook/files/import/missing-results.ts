// Many programs write formulas and leave it to whoever opens the file to calculate them. They store no
// result, or 0.

import { entryNames } from "../../../core/model/entry-names";
import { NS } from "../../../core/office/office-xml";
import { child, type XmlDocument } from "../../../core/office/xml/xml-tree";
import type { WorkbookModel } from "../../model/workbook-model";
import { isOff, isOn } from "../native-attributes";

/** Some files say so themselves. */
export function hasOldResults({ root }: XmlDocument): boolean {
  const settings = child(root, NS.sheet, "calcPr");
  return isOn(settings, "fullCalcOnLoad") || isOff(settings, "calcCompleted");
}

/** Whether formulas may lead back to themselves, and are calculated until they agree. */
export function iterates({ root }: XmlDocument): boolean {
  return isOn(child(root, NS.sheet, "calcPr"), "iterate");
}

/** Whether no formula has a result other than 0. */
export function isUncalculated({ sheets }: WorkbookModel): boolean {
  let hasFormulas = false;
  for (const { cells } of sheets)
    for (const address of entryNames(cells)) {
      const { formula, value = 0 } = cells[address]!;
      if (!formula) continue;
      if (Number(value) !== 0) return false;
      hasFormulas = true;
    }
  return hasFormulas;
}
