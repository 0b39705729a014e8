// The links of comments. Unlike other relationships, a fault in one makes all of
// them unreliable.

import type { OfficeFiles } from "../../../../core/office/office-files";
import { NS, parseOfficeXml } from "../../../../core/office/office-xml";
import type { OfficeRelationship } from "../../../../core/office/relationships";
import { attribute, elements, isElement } from "../../../../core/office/xml/xml-tree";
import type { ImportIssues } from "../word-values";

/**
 * An id has at most 128 characters, the first a letter or an underscore, so an empty one fails.
 */
const relationshipId = /^[A-Za-z_][\w.-]{0,127}$/;

export function commentLinks(
  files: OfficeFiles,
  issues: ImportIssues,
): Map<string, OfficeRelationship> {
  const links = new Map<string, OfficeRelationship>();
  const bytes = files.get("word/_rels/comments.xml.rels");
  if (!bytes) return links;

  const { root } = parseOfficeXml(bytes, "Word comment relationships");
  let isValid = isElement(root, NS.package, "Relationships");
  for (const element of elements(root)) {
    const id = attribute(element, "", "Id");
    const isRelationship = isElement(element, NS.package, "Relationship");
    // The duplicate check has to come before the id is stored, or each id would count as its own
    // duplicate. A faulty entry is stored too, which has no effect because the whole map is then
    // dropped.
    if (!isRelationship || !relationshipId.test(id) || links.has(id)) isValid = false;
    links.set(id, {
      type: attribute(element, "", "Type"),
      target: attribute(element, "", "Target"),
      external: attribute(element, "", "TargetMode") === "External",
    });
  }
  if (isValid) return links;
  issues.add("invalid or duplicate Word comment relationships");
  // With an empty map no hyperlink finds its target, so the comments keep the text of their links
  // but no address.
  return new Map();
}
