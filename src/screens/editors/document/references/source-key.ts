// Which key a source gets in a document. One key names one source, and one source has
// one key, or it would stand in the bibliography twice.

import { sameValue } from "../../../../core/model/same-value";
import type { CitationAttributes } from "../../../../documents/model/rich-document";

/** `sources` are the document's own, as in `documentSummary(doc).citations`. */
export function sourceKey(
  source: CitationAttributes,
  sources: readonly CitationAttributes[],
): string {
  const known = sources.find((other) => sameValue({ ...other, key: source.key }, source));
  if (known) return known.key;
  const isTaken = sources.some(({ key }) => key === source.key);
  return source.key === "" || isTaken ? crypto.randomUUID() : source.key;
}
