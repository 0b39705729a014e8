// Checks what comes in with an edit, before anything of the file is touched.

import { fail } from "../../model/fail";

const longestText = 100_000; // UTF-16 code units
const mostEdits = 20_000;
const unwritable = /[\0-\x08\x0b\x0c\x0e-\x1f]/;

/** An edit names what it changes; its other fields depend on the kind of file. */
export type Edit = { id: string; [field: string]: unknown };

export function value(text: unknown): string {
  if (typeof text !== "string" || text.length > longestText || unwritable.test(text))
    return fail(400, "Invalid text value");
  return text;
}

export function edits(body: unknown): Edit[] {
  const list = (body as { edits?: unknown } | undefined)?.edits;
  if (!Array.isArray(list) || list.length > mostEdits) return fail(400, "Invalid edit list");
  for (const edit of list as unknown[])
    if (typeof (edit as Edit | null | undefined)?.id !== "string") fail(400, "Invalid edit");
  return list as Edit[];
}
