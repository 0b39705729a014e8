// Headers and footers of an imported Word file. The model has their text and page number,
// but not where on the line these stand. So the original ones stay, with another text where it
// was edited.

import type { OfficeFiles } from "../../core/office/office-files";
import { documentPart } from "../../core/office/office-kinds";
import { NS, parseOfficeXml } from "../../core/office/office-xml";
import { officeRelationships, relationshipTarget } from "../../core/office/relationships";
import { parseLargeXml } from "../../core/office/xml/bounded-xml";
import { attribute, child } from "../../core/office/xml/xml-tree";
import type { FullLayout } from "../model/layout";
import { keepStyles } from "./edit/keep-styles";
import { withMarginText } from "./edit/margin-text";
import { defaultReference } from "./import/page/header-footer";
import { marginContent, marginLine } from "./import/page/margin-line";

/** Puts them in the place of the fresh ones, where they can say the same. */
export function keepMargins(fresh: OfficeFiles, original: OfficeFiles, layout: FullLayout): void {
  const { root } = parseLargeXml(original.get(documentPart), "Word document XML");
  const section = child(child(root, NS.word, "body"), NS.word, "sectPr");
  const links = officeRelationships(original, documentPart);
  const kept: Uint8Array[] = [];
  for (const kind of ["header", "footer"] as const) {
    const part = `word/${kind}1.xml`;
    const link = links.get(attribute(defaultReference(section, kind), NS.relationship, "id"));
    const before = link && original.get(relationshipTarget(documentPart, link.target));
    if (!before || !fresh.has(part)) continue;
    const { text, hasNumber } = marginContent(marginLine(parseOfficeXml(before).root));
    if (hasNumber !== (kind === "footer" && layout.pageNumbers)) continue;
    const wanted = layout[kind].trimEnd();
    const edited = text === wanted ? before : withMarginText(before, wanted);
    if (!edited) continue;
    fresh.set(part, edited);
    kept.push(edited);
  }
  keepStyles(kept, fresh, original);
}
