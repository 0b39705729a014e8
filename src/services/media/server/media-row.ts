// A song or film of the server as the screens see it. Whatever its fields hold, they have
// the right type here and end somewhere.

import type { MediaKind, MediaRow } from "../../../core/model/media";
import { readableText } from "../../../core/model/server-rows";
import { field, isItemId } from "./library-requests";

const longestText = 300; // in UTF-16 units, as the next
const longestDescription = 8_000;
const longestId = 160;

/** The id under which a title is listed. */
export const rowId = ({ kind, source, itemId }: Pick<MediaRow, "kind" | "source" | "itemId">) =>
  `${kind}:${source}:${itemId}`;

/** Nothing for what has no place in the library. */
export function mediaRow(kind: MediaKind, item: unknown, generation: number): MediaRow | undefined {
  const itemId = field(item, "id");
  const source = kind === "music" ? "documents" : field(item, "source");
  if (!isItemId(itemId) || (source !== "documents" && source !== "media")) return undefined;
  const text = (name: string, longest = longestText) => readableText(field(item, name), longest);
  const amount = (name: string) => Math.max(0, numberOf(field(item, name)));
  const row: MediaRow = {
    id: rowId({ kind, source, itemId }),
    itemId,
    source,
    kind,
    name: text("title") || text("name") || "Untitled",
    artist: text("artist"),
    album: text("album"),
    show: text("show"),
    showId: text("showId", longestId),
    description: text("description", longestDescription),
    season: numberOf(field(item, "season")),
    episode: numberOf(field(item, "episode")),
    size: amount("size"),
    duration: amount("duration"),
    position: amount("position"),
    remote: true,
    playbackReady: field(item, "ready") === true,
  };
  const hasArtwork = kind === "video" || !!field(item, "artwork");
  return hasArtwork ? { ...row, artwork: artworkAddress(row, item, generation) } : row;
}

function artworkAddress(
  { kind, source, itemId, showId }: MediaRow,
  item: unknown,
  generation: number,
) {
  const other = field(item, "artworkSource");
  const id = kind === "music" && isItemId(other) ? other : itemId;
  // Another picture has another address, or pages would keep the old one.
  const marks = [field(item, "artworkRevision"), field(item, "refreshed")];
  const version = marks.find((mark) => mark && ["number", "string"].includes(typeof mark)) ?? 0;
  const query = new URLSearchParams({ scope: showId ? "show" : "item", v: `${version as number}` });
  return `tamwick://zezavav/artwork/${generation}/${kind}/${source}/${id}?${query}`;
}

/** Servers write numbers as texts, too. */
function numberOf(value: unknown): number {
  const number = typeof value === "number" || typeof value === "string" ? Number(value) : 0;
  return Number.isFinite(number) ? number : 0;
}
