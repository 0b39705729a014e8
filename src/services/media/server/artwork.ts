// Covers, posters and the photos of contacts, as the server has them.

import { wholeBody } from "../../../core/services/whole-body";
import type { AddressAnswer, AddressRequest } from "../../../shell/shell";
import { isItemId, libraries, type MediaConnection } from "./library-requests";

const largestPicture = 4 * 1024 * 1024; // bytes
const pictureTypes = ["png", "jpeg", "webp", "gif", "avif"].map((type) => `image/${type}`);

const noPicture: AddressAnswer = { status: 404 };

/** Answers "/artwork/", the generation of the connection, and what the picture belongs to. */
export async function zezavavArtwork(
  connection: MediaConnection,
  { address, method, signal }: AddressRequest,
): Promise<AddressAnswer> {
  // For "/artwork/1/video/media/film-2" the split gives "", "artwork", "1", "video", "media",
  // "film-2". The first two are dropped, so the generation is "1" and the item is the last three.
  const { pathname, searchParams } = new URL(address);
  const [generation, ...item] = pathname.split("/").slice(2);
  const route = pictureRoute(item, searchParams.get("scope"));
  // Checked before the request, once the answer is there and again after its body is read, since
  // the connection can change during each wait. A picture asked for under the old one then ends as
  // a 404.
  const isCurrent = () => generation === String(connection.generation);
  if (method !== "GET" || !isCurrent() || !route) return noPicture;
  let answer: Response;
  try {
    answer = await connection.libraryRequest(libraries + route, { signal });
  } catch {
    return { status: 503 };
  }
  const type = answer.headers.get("content-type")?.split(";")[0]!.trim().toLowerCase() ?? "";
  // A body that won't be read is cancelled, so that its download doesn't go on unused.
  if (!answer.ok || !answer.body || !pictureTypes.includes(type) || !isCurrent()) {
    await answer.body?.cancel();
    return noPicture;
  }
  const options = { largest: largestPicture, tooLarge: "", endsWhenSilent: true, signal };
  const picture = await wholeBody(answer, options).catch(() => undefined);
  if (!picture || !isCurrent()) return noPicture;
  return {
    status: 200,
    headers: {
      "Content-Type": type,
      "Cache-Control": "no-store",
      "X-Content-Type-Options": "nosniff",
    },
    body: picture,
  };
}

function pictureRoute(item: string[], scope: string | null): string | undefined {
  // Contacts have four parts, everything else three. Source and id pass isItemId before they go
  // into the route, so neither can bring in a slash, a dot or a query.
  const [kind, source, id, last, ...more] = item;
  if (more.length > 0 || !isItemId(source) || !isItemId(id)) return undefined;
  if (kind === "contacts") {
    if (source === "remote" && last === "photo") return `/contacts/remote/${id}/photo`;
    if (id === "images" && last === "photo") return `/contacts/${source}/images/photo`;
    return undefined;
  }
  if (last !== undefined) return undefined;
  if (kind === "music" && source === "documents") return `/documents/${id}/poster`;
  if (kind === "video" && (source === "media" || source === "documents"))
    return `/video/${source}/${id}/cover?scope=${scope === "show" ? "show" : "item"}`;
  return undefined;
}
