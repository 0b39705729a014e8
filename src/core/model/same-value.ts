// Compares records by what they say. Models come back from pages, drafts and files as
// copies, so their identity tells nothing.

/** Whether two values have the same content. A missing field and one that holds null are alike. */
export function sameValue(one: unknown, other: unknown): boolean {
  if (one === other || (one ?? undefined) === (other ?? undefined)) return true;
  if (typeof one !== "object" || typeof other !== "object" || !one || !other) return false;
  if (Array.isArray(one) || Array.isArray(other))
    return (
      Array.isArray(one) &&
      Array.isArray(other) &&
      one.length === other.length &&
      one.every((item, at) => sameValue(item, other[at]))
    );
  return sameFields(one as Fields, other as Fields);
}

type Fields = Record<string, unknown>;

function sameFields(one: Fields, other: Fields): boolean {
  for (const name in one) if (!sameValue(one[name], other[name])) return false;
  for (const name in other) if (other[name] != null && one[name] == null) return false;
  return true;
}
