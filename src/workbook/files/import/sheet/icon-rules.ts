// Reads the icon sets among the conditional formats of a foreign worksheet. One rule
// of another kind, or one detail that the model can't hold, refuses them all: the
// package then keeps them, and nobody edits half of what the sheet shows.

import { NS } from "../../../../core/office/office-xml";
import {
  attribute,
  childrenNamed,
  elements,
  givenAttribute,
  isElement,
  type XmlDocument,
  type XmlElement,
} from "../../../../core/office/xml/xml-tree";
import { isIntegerWithin } from "../../../model/checks";
import type { IconSetName, IconSetRule, VisualThreshold } from "../../../model/data-rules";
import { numericReading } from "../../../rules/comparison";
import { validateSheetData } from "../../../rules/sheet-data";
import { booleanAttribute, hasOnlyAttributes } from "../../native-attributes";

type RankedRule = { priority: number; rule: IconSetRule };

/** The rules by their precedence. Throws when the worksheet has any other. */
export function readNativeIconRules(doc: XmlDocument): IconSetRule[] {
  const priorities = new Set<number>();
  const ranked = childrenNamed(doc.root, NS.sheet, "conditionalFormatting").flatMap((group) =>
    readGroup(group, priorities),
  );
  const conditionalFormats = ranked
    .sort((one, other) => one.priority - other.priority)
    .map(({ rule }) => rule);
  validateSheetData({ conditionalFormats });
  return conditionalFormats;
}

function readGroup(group: XmlElement, priorities: Set<number>): RankedRule[] {
  checkAttributes(group, ["sqref"]);
  const areas = attribute(group, "", "sqref").trim().split(/\s+/);
  if (areas.length !== 1 || areas[0] === "")
    throw new Error("Multiple icon formatting areas are not supported yet.");
  return elements(group).map((node) => readRule(node, areas[0]!, priorities));
}

function readRule(node: XmlElement, ref: string, priorities: Set<number>): RankedRule {
  if (!isElement(node, NS.sheet, "cfRule") || attribute(node, "", "type") !== "iconSet")
    throw new Error("Other imported conditional formatting rules remain protected.");
  checkAttributes(node, ["type", "priority"]);
  const priority = numericReading(attribute(node, "", "priority"));
  if (!isIntegerWithin(priority, 1, Number.MAX_SAFE_INTEGER) || priorities.has(priority))
    throw new Error("Invalid icon formatting priority.");
  priorities.add(priority);
  const [icons, ...more] = elements(node);
  if (!isElement(icons, NS.sheet, "iconSet") || more.length > 0)
    throw new Error("Unsupported icon formatting content.");
  checkAttributes(icons, ["iconSet", "showValue", "reverse"]);
  const rule: IconSetRule = {
    ref,
    kind: "iconSet",
    iconSet: (attribute(icons, "", "iconSet") || "3TrafficLights1") as IconSetName, // checked with the list
    showValue: readBoolean(icons, "showValue", true),
    reverse: readBoolean(icons, "reverse", false),
    thresholds: elements(icons).map(readThreshold),
  };
  return { priority, rule };
}

const plainNumber = /^[+-]?(?:[0-9]+(?:\.[0-9]*)?|\.[0-9]+)(?:e[+-]?[0-9]+)?$/i;

function readThreshold(node: XmlElement): VisualThreshold {
  if (!isElement(node, NS.sheet, "cfvo") || elements(node).length > 0)
    throw new Error("Unsupported icon threshold.");
  checkAttributes(node, ["type", "val", "gte"]);
  const value = givenAttribute(node, "", "val") ?? "";
  if (!plainNumber.test(value)) throw new Error("Use numeric icon thresholds.");
  return {
    type: attribute(node, "", "type") as VisualThreshold["type"], // checked with the list
    value: Number(value),
    ...(readBoolean(node, "gte", true) ? {} : { gte: false }),
  };
}

function checkAttributes(node: XmlElement, names: readonly string[]) {
  if (!hasOnlyAttributes(node, names)) throw new Error("Unsupported icon formatting attributes.");
}

function readBoolean(node: XmlElement, name: string, usual: boolean): boolean {
  return booleanAttribute(node, name, usual, "Invalid icon formatting Boolean.");
}
