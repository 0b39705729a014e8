// Headers and footers of an imported Word file. The model has their text and page number,
// but not where on the line these stand or how they look. So the original ones stay, with
// another text where it was edited.

import type { OfficeFiles } from "../../../core/office/office-files";
import { documentPart } from "../../../core/office/office-kinds";
import { NS, parseOfficeXml } from "../../../core/office/office-xml";
import { officeRelationships, relationshipTarget } from "../../../core/office/relationships";
import { packXml } from "../../../core/office/xml/write-xml";
import { attribute, child, createElement, insertBefore } from "../../../core/office/xml/xml-tree";
import type { FullLayout } from "../../model/layout";
import { wordFormatting, type WordFormatting } from "../import/formatting/word-formatting";
import { defaultReference, type MarginKind } from "../import/page/header-footer";
import { marginContent, marginLine } from "../import/page/margin-line";
import { paragraphFormat, setFormat } from "../edit/paragraph-format";
import { keepStyles } from "./keep-styles";
import { pageSection } from "./page-details";
import { withMarginText } from "./margin-text";

/** The fresh parts, with the original header and footer where these can say what they should. */
export function keepMargins(
  fresh: OfficeFiles,
  original: OfficeFiles,
  layout: FullLayout,
): OfficeFiles {
  const result = new Map(fresh);
  const kept: Uint8Array[] = [];
  const formatting = wordFormatting(original, new Set());
  for (const kind of ["header", "footer"] as const) {
    const part = marginPart(fresh, kind);
    const before = original.get(marginPart(original, kind) ?? "");
    if (!part || !before) continue;
    const { text, hasNumber } = marginContent(marginLine(parseOfficeXml(before).root));
    if (hasNumber !== (kind === "footer" && layout.pageNumbers)) continue;
    const wanted = layout[kind].trimEnd();
    const edited = text === wanted ? before : withMarginText(before, wanted);
    if (!edited) continue;
    const spaced = withOwnSpacing(edited, formatting);
    result.set(part, spaced);
    kept.push(spaced);
  }
  keepStyles(kept, result, original);
  return result;
}

/** A line that takes its height from the defaults of its file would find others now. */
function withOwnSpacing(part: Uint8Array, formatting: WordFormatting): Uint8Array {
  const document = parseOfficeXml(part);
  const line = child(document.root, NS.word, "p")!;
  const wanted = paragraphFormat(formatting.ofParagraph(line).paragraph, { isItem: false });
  const properties = child(line, NS.word, "pPr") ?? createElement(NS.word, "w:pPr");
  insertBefore(line, properties, line.children[0]);
  setFormat(properties, { ...wanted, spacing: {} }, wanted);
  return packXml(document);
}

/** Files often have more than one, the others being empty: the section names the one that shows. */
function marginPart(files: OfficeFiles, kind: MarginKind): string | undefined {
  const reference = defaultReference(pageSection(files), kind);
  const id = attribute(reference, NS.relationship, "id");
  const link = officeRelationships(files, documentPart).get(id);
  return link && !link.external ? relationshipTarget(documentPart, link.target) : undefined;
}
