/*
 * Feeds mediaRow songs with missing or odd fields and checks the row it makes, or that it makes
 * none. Only the fields named in a case are compared.
 */
import { expect, test } from "vitest";
import { mediaRow } from "./media-row";

test.each<[string, object, object | undefined]>([
  ["no id", { title: "A" }, undefined],
  ["a path as its id", { id: "../a" }, undefined],
  [
    "odd values",
    { id: "a", title: 7, name: "B".repeat(400), artist: null, duration: "60", size: -1 },
    { name: "B".repeat(300), artist: "", duration: 60, size: 0 },
  ],
  ["no name", { id: "constructor" }, { name: "Untitled", id: "music:documents:constructor" }],
  [
    "the cover of another document",
    { id: "a", artwork: 1, artworkSource: "b", artworkRevision: {}, refreshed: "1 & 2" },
    { artwork: "tamwick://zezavav/artwork/1/music/documents/b?scope=item&v=1+%26+2" },
  ],
])("a song with %s", (_, track, expected) => {
  // The 1 is the connection's generation, seen again in the expected artwork address after
  // "/artwork/".
  const row = mediaRow("music", track, 1);
  if (expected) expect(row).toMatchObject(expected);
  else expect(row).toBeUndefined();
});
