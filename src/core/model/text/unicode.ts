// The last check of a model before it is trusted or written: all its texts and
// record keys are well-formed Unicode that the file format can carry. It knows
// nothing of documents or workbooks. Its work is bounded whatever the model
// looks like, because models also come from other processes and from macros.

export const mostValues = 750_000;
export const deepest = 64;

/** XML can carry neither of them, escaped or not. */
const notInXml = /[\uFFFE\uFFFF]/;

/** A text without half a character. */
export function isWellFormed(value: unknown): value is string {
  return typeof value === "string" && value.isWellFormed();
}

/** Gives back the value itself, or throws a sentence for the user. */
export function assertModelUnicode<Value>(
  value: Value,
  { xml = true }: { xml?: boolean } = {},
): Value {
  // Two lists in step: each waiting value and its depth. A negative depth marks
  // the end of a record, whose descendants have all been seen by then.
  const waiting: unknown[] = [value];
  const depths: number[] = [0];
  const path = new Set<object>();
  let seen = 0;

  while (waiting.length > 0) {
    const item = waiting.pop();
    const depth = depths.pop()!;
    if (depth < 0) {
      path.delete(item as object);
      continue;
    }
    seen += 1;
    if (seen > mostValues || depth > deepest)
      throw new Error("The text model is too complex to validate safely.");
    if (typeof item === "string") checkText(item, xml);
    if (typeof item !== "object" || item === null) continue;

    if (path.has(item)) throw new Error("The text model contains a circular reference.");
    path.add(item);
    waiting.push(item);
    depths.push(-1);
    if (Array.isArray(item)) {
      for (const entry of item) {
        waiting.push(entry);
        depths.push(depth + 1);
      }
    } else {
      for (const key of Object.keys(item)) {
        checkText(key, xml);
        waiting.push((item as Record<string, unknown>)[key]);
        depths.push(depth + 1);
      }
    }
  }
  return value;
}

function checkText(text: string, xml: boolean) {
  if (!text.isWellFormed() || (xml && notInXml.test(text)))
    throw new Error(
      "Text contains an invalid Unicode sequence. Keep the original file and correct the text before saving.",
    );
}
