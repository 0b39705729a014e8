// The order of the names in a storage. Programs search the directory as a tree, so
// an entry that stands in another order is lost to them.

/** Shorter names come first; the rest is decided by their upper-cased UTF-16 units. */
export function compareNames(one: string, other: string): number {
  if (one.length !== other.length) return one.length - other.length;
  for (let at = 0; at < one.length; at += 1) {
    const difference = upperCased(one, at) - upperCased(other, at);
    if (difference !== 0) return difference;
  }
  return 0;
}

/** Letters such as "ß", which become two, stay as they are. */
function upperCased(name: string, at: number): number {
  const upper = name[at]!.toUpperCase();
  return upper.length === 1 ? upper.charCodeAt(0) : name.charCodeAt(at);
}
