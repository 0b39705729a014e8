// Tells packages apart by their content alone: order, times and compression of
// the ZIP file don't matter. It proves that nothing changed, not who wrote it.

import { createHash } from "node:crypto";
import type { OfficeFiles } from "./office-files";

/** SHA-256 over all parts but one, the part in which the digest itself is kept. */
export function archiveDigest(files: OfficeFiles, excluded: string): string {
  const hash = createHash("sha256");
  // Without a comparison of its own, sort goes by UTF-16 code units.
  for (const name of [...files.keys()].sort())
    if (name !== excluded) hash.update(`${name}\0`, "utf8").update(files.get(name)!);
  return hash.digest("hex");
}
