// Headers and footers of an imported Word file. The model has their text and page number,
// but not where on the line these stand. One that still says the same keeps its markup.

import type { OfficeFiles } from "../../core/office/office-files";
import { officeRelationships, relationshipTarget } from "../../core/office/relationships";
import { sameValue } from "../../core/model/same-value";
import { marginContent, type MarginKind } from "./import/header-footer";
import { keepStyles } from "./keep-styles";

const main = "word/document.xml";

/** The fresh parts, with the original header and footer where these are still right. */
export function keepMargins(fresh: OfficeFiles, original: OfficeFiles): OfficeFiles {
  const result = new Map(fresh);
  const kept: Uint8Array[] = [];
  for (const kind of ["header", "footer"] as const) {
    const part = marginPart(fresh, kind);
    const before = original.get(marginPart(original, kind) ?? "");
    if (!part || !before) continue;
    if (!sameValue(marginContent(before), marginContent(fresh.get(part)))) continue;
    result.set(part, before);
    kept.push(before);
  }
  keepStyles(kept, result, original);
  return result;
}

/** Nothing where the file has several: one of them may be unused. */
function marginPart(files: OfficeFiles, kind: MarginKind): string | undefined {
  const [link, ...others] = [...officeRelationships(files, main).values()].filter(
    ({ type, external }) => !external && type.endsWith(`/${kind}`),
  );
  return link && others.length === 0 ? relationshipTarget(main, link.target) : undefined;
}
