// Paths of the server's file space: parts joined by "/", none of them a name that some
// file system would refuse.

const longest = 900;
const deepest = 40;

export function isServerPath(value: unknown): value is string {
  if (typeof value !== "string" || /\p{Surrogate}/u.test(value) || value.length > longest)
    return false;
  const parts = value.split("/");
  return parts.length <= deepest && parts.every(isName);
}

function isName(name: string): boolean {
  return (
    name.length >= 1 &&
    name.length <= 200 &&
    !/[\\<>:"|?*\u0000-\u001f]/.test(name) &&
    !/[. ]$/.test(name) &&
    !/^(con|prn|aux|nul|com[1-9]|lpt[1-9])(\.|$)/i.test(name) &&
    !/^(\.tamwick-.*|zezavav\.ini)$/i.test(name)
  );
}

/** The folder around an entry. Empty at the top. */
export function parentOf(path: string): string {
  return path.slice(0, Math.max(0, path.lastIndexOf("/")));
}

export function nameOf(path: string): string {
  return path.slice(path.lastIndexOf("/") + 1);
}

export function isBelow(path: string, folder: string): boolean {
  return path.startsWith(`${folder}/`);
}

/** Whether a rename changes nothing but the letter case of the last name. */
export function isChangeOfCase(source: string, destination: string): boolean {
  const isSameFolder = parentOf(source) === parentOf(destination);
  return isSameFolder && source.toLowerCase() === destination.toLowerCase();
}
