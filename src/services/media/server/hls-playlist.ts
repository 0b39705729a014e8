// The playlists of a stream. They name its qualities, or the pieces of one: thousands for a
// long film.

import { takeTurns } from "../../../workspace/turns";

/** Puts another address in the place of each one that a playlist names. */
export async function withAddresses(
  playlist: string,
  replace: (address: string) => string,
): Promise<string> {
  const othersTurn = takeTurns();
  const lines = playlist.split(/\r?\n/);
  for (const [index, line] of lines.entries()) {
    lines[index] = line.startsWith("#")
      ? withUri(line, replace)
      : line.trim() && replace(line.trim());
    await othersTurn();
  }
  return lines.join("\n");
}

/** Of a tag's attributes, and their values in quotes, which may hold anything but a quote. */
function withUri(tag: string, replace: (address: string) => string): string {
  if (!tag.includes("URI")) return tag;
  return tag.replace(/([^=,:"]+)=("[^"]*"|[^",]*)/g, (attribute, name: string, value: string) =>
    name.trim() === "URI" && value.startsWith('"')
      ? `${name}="${replace(value.slice(1, -1))}"`
      : attribute,
  );
}
