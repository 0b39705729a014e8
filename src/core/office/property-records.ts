// A package has one record of core properties and one of extended properties, each
// reached by one relationship. Other programs refuse a file with two.

import { contentTypesPart } from "./content-types";
import type { OfficeFiles } from "./office-files";
import { parseOfficeXml } from "./office-xml";
import { officeRelationships, relationshipsPart, relationshipTarget } from "./relationships";
import { packXml } from "./xml/write-xml";
import { attribute, elements, removeNode } from "./xml/xml-tree";

const packageRelationships = relationshipsPart("");

/** Whatever a relationship's target is called, its type tells which record it is. */
function recordOf(relationshipType: string): "core" | "extended" | undefined {
  if (/\/core-?properties$/i.test(relationshipType)) return "core";
  return /\/extended-?properties$/i.test(relationshipType) ? "extended" : undefined;
}

/**
 * Takes out of a fresh package the records that the original has too: relationship, part
 * and content type. What the original calls them can then be carried over as it is.
 */
export function makeRoomForProperties(fresh: OfficeFiles, original: OfficeFiles): void {
  const carriedOver = new Set<string>();
  for (const { type, external, target } of officeRelationships(original, "").values()) {
    const record = external ? undefined : recordOf(type);
    if (record && original.has(relationshipTarget("", target))) carriedOver.add(record);
  }
  const replaced = new Set<string>();
  const relationships = parseOfficeXml(fresh.get(packageRelationships), "Office relationships");
  for (const node of elements(relationships.root)) {
    if (!carriedOver.has(recordOf(attribute(node, "", "Type")) ?? "")) continue;
    replaced.add(relationshipTarget("", attribute(node, "", "Target")));
    removeNode(node);
  }
  if (replaced.size === 0) return;

  const types = parseOfficeXml(fresh.get(contentTypesPart), "Office content types");
  for (const entry of elements(types.root))
    if (replaced.has(attribute(entry, "", "PartName").replace(/^\//, ""))) removeNode(entry);
  for (const part of replaced) fresh.delete(part);
  fresh.set(packageRelationships, packXml(relationships));
  fresh.set(contentTypesPart, packXml(types));
}
