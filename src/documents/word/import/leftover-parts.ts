// Names the parts of a Word file that the import has no use for: the next save would
// leave them out.

import type { ImportIssues } from "./word-values";

const known =
  /^word\/(?:(?:document|styles|stylesWithEffects|settings|webSettings|fontTable|numbering|comments|commentsExtended|commentsIds|commentsExtensible|footnotes|endnotes|header\d+|footer\d+|theme\/theme\d+)\.xml|_rels\/[^/]*\.rels)$/;

export function reportLeftoverParts(
  parts: Iterable<string>,
  shownPictures: ReadonlySet<string>,
  issues: ImportIssues,
): void {
  for (const part of parts)
    if (
      part.startsWith("word/") &&
      !part.endsWith("/") &&
      !shownPictures.has(part) &&
      !known.test(part)
    )
      issues.add(`additional Word content: ${part.slice(part.lastIndexOf("/") + 1)}`);
}
