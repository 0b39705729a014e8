// Routes for files: the list, downloads, renames, deletions and uploads that go on where
// they broke off.

import { createHash, type Hash } from "node:crypto";
import { appendFileSync, writeFileSync } from "node:fs";
import { Listing } from "./listing";
import { isServerPath, nameOf, isChangeOfCase } from "./paths";
import {
  Breach,
  expectHeader,
  expectNoBody,
  expectQuery,
  isCount,
  isDigest,
  isId,
  isShortText,
  jsonBody,
  missingRoute,
  optional,
  pathHeader,
  Refusal,
  type ServerRequest,
} from "./requests";
import type { Routes, ServerCore } from "./server-core";
import type { StoredFile, StoredFiles } from "./stored-files";

/**
 * An upload under way. `file`, `offset` and `digest` describe the same bytes, so a chunk has to
 * change all three or none.
 */
type Upload = {
  /** Who sends what to which place: the same again goes on with this upload. */
  purpose: string;
  path: string;
  total: number;
  sha256: string;
  /**
   * The file and revision to be replaced. Without it the path must be free at completion.
   */
  base?: { id: string; revision: number };
  file: string;
  /**
   * How many bytes have arrived, which is also where the next chunk must begin.
   */
  offset: number;
  /**
   * Fed chunk by chunk, so completion needn't read the file again.
   */
  digest: Hash;
};

/**
 * The uploads and their counter live in this call, so they last as long as the routes made here.
 * `older` holds just the routes that differ from `now`.
 */
export function fileRoutes(core: ServerCore, stored: StoredFiles): { now: Routes; older: Routes } {
  const uploads = new Map<string, Upload>();
  const listing = new Listing("files", () => stored.files().map(row));
  // Goes up and never down, so the id of an ended upload isn't given to another.
  let begun = 0;

  const now: Routes = {
    "GET /api/native/files": (request) => {
      // The client has to ask for 1000, but the real size is the store's `filesPerPage`, which a
      // test can lower.
      expectHeader(request, "x-tamwick-sync-page-size", "1000");
      const { rows, ...page } = listing.page(request, stored.version, stored.filesPerPage);
      return { json: { files: rows, ...page }, headers: { "X-Tamwick-Sync-Folders": "1" } };
    },

    "GET /api/native/files/:id": (request) => {
      const revision = Number(expectQuery(request, "revision").get("revision"));
      const path = pathHeader(request, "x-tamwick-sync-file-path");
      if (path === undefined) throw new Breach("The path of the file is missing.");
      return { content: current(request, revision, path).content };
    },

    "DELETE /api/native/files/:id": (request) => {
      const { revision, path } = jsonBody(request, { revision: isCount, path: isPath });
      stored.remove(current(request, revision, path).path);
      return { json: { removed: true } };
    },

    "PATCH /api/native/files/:id/path": (request) => {
      const body = jsonBody(request, { revision: isCount, path: isPath, source: optional(isPath) });
      const { id, path } = current(request, body.revision, body.source);
      // A change of case skips this check, because the file itself holds the name: "a.txt" may
      // become "A.txt".
      if (!isChangeOfCase(path, body.path)) expectFree(body.path);
      stored.move(path, body.path);
      // Read again after the move, which raises the revision.
      return { json: { id, path: body.path, revision: stored.file(id)!.revision } };
    },

    "POST /api/native/uploads": (request) => {
      const body = jsonBody(request, {
        path: isPath,
        total: isCount,
        sha256: isDigest,
        baseId: optional(isId),
        baseRevision: optional(isCount),
      });
      if ((body.baseId === undefined) !== (body.baseRevision === undefined))
        throw new Breach("A base has an id and a revision.");
      if (!isServerPath(body.path)) throw new Refusal(422, "The server can't keep this name.");
      // The device and the whole body count: another device, digest or base begins an upload of
      // its own.
      const purpose = JSON.stringify([request.device!.id, body]);
      let [uploadId] = [...uploads].find(([, upload]) => upload.purpose === purpose) ?? [];
      if (!uploadId) {
        begun += 1;
        uploadId = `upload-${begun}`;
        const file = core.contents.newFile();
        // An upload of 0 bytes would get no chunk, since empty ones are refused, so the file has
        // to exist from the start.
        writeFileSync(file, "");
        uploads.set(uploadId, {
          purpose,
          ...body,
          base: body.baseId ? { id: body.baseId, revision: body.baseRevision! } : undefined,
          file,
          offset: 0,
          digest: createHash("sha256"),
        });
      }
      // 0 for a new upload; otherwise the place where the client goes on.
      const { offset } = uploads.get(uploadId)!;
      return { json: { uploadId, chunkSize: stored.chunkSize, offset } };
    },

    "PUT /api/native/uploads/:id": (request) => {
      const upload = uploadOf(request);
      expectHeader(request, "content-type", "application/octet-stream");
      // Without the header this is NaN, which equals no length below, so the chunk is refused.
      const offset = Number(request.headers["upload-offset"]);
      const { length } = request.body;
      // Each chunk must be full except the last, which is exactly the rest. With chunks of 4 and a
      // total of 10, offset 8 takes 2 bytes and nothing else. At offset 10 the rest is 0, and the
      // second condition refuses that.
      if (length !== Math.min(stored.chunkSize, upload.total - offset) || !length)
        throw new Breach(`A chunk of ${length} bytes doesn't fit at ${offset}.`);
      // A chunk whose answer was lost may come again. If 8 bytes are there and the one at 4 is
      // repeated, nothing is appended and the answer says 8.
      if (offset === upload.offset) {
        appendFileSync(upload.file, request.body);
        upload.digest.update(request.body);
        upload.offset += length;
      }
      return { json: { offset: upload.offset } };
    },

    "POST /api/native/uploads/:id/complete": (request) => {
      const upload = uploadOf(request);
      jsonBody(request, {});
      const { path, total, base, file, digest, sha256 } = upload;
      if (upload.offset !== total) throw new Breach("The upload isn't whole yet.");
      // `digest()` ends a hash for good. Working on a copy lets a refused completion be tried
      // again.
      if (digest.copy().digest("hex") !== sha256)
        throw new Refusal(422, "The content isn't the one that was announced.");
      const there = stored.at(path);
      // A replacement needs the same file at the same revision in its place; a new file needs a
      // free place.
      const isCurrent = base
        ? there?.id === base.id && there.kind === "file" && there.revision === base.revision
        : stored.isFree(path);
      if (!isCurrent) throw new Refusal(409, "This file has changed on the server.");
      // Forgotten only after every check has passed, so a refusal above leaves the upload as it
      // was. From here on its id gives 404.
      uploads.delete(request.names.id);
      const content = core.contents.keep(nameOf(path), { file });
      const { id, revision } = stored.saveContent(path, content);
      return { json: { id, revision } };
    },

    "DELETE /api/native/uploads/:id": (request) => {
      expectNoBody(request);
      uploadOf(request);
      uploads.delete(request.names.id);
      return { json: { removed: true } };
    },
  };

  // The older list is a bare array: no pages, no snapshot and no header about folders.
  const older: Routes = {
    "GET /api/native/files": () => ({ json: stored.files().map(row) }),
    "PATCH /api/native/files/:id/path": missingRoute,
  };

  return { now, older };

  /** The file that a request means, as long as it is still the one the client saw. */
  function current({ names }: ServerRequest, revision: number, path?: string): StoredFile {
    const file = stored.file(names.id);
    if (!file) throw new Refusal(404, "This file is no longer on the server.");
    // An unknown id was 404; a known one that has moved on is 409. Without a path the revision
    // alone decides.
    if (file.revision !== revision || (path !== undefined && file.path !== path))
      throw new Refusal(409, "This file has changed on the server.");
    return file;
  }

  // A name that can't be kept is 422, and that is settled before asking whether it is taken.
  function expectFree(path: string): void {
    if (!isServerPath(path)) throw new Refusal(422, "The server can't keep this name.");
    if (!stored.isFree(path)) throw new Refusal(409, "This name is already taken.");
  }

  function uploadOf({ names }: ServerRequest): Upload {
    const upload = uploads.get(names.id);
    if (!upload) throw new Refusal(404, "This upload has ended.");
    return upload;
  }
}

/** What clients may send. Whether the server can keep it is another question. */
const isPath = isShortText(1_100);

/**
 * What a client sees of a file: the size stands in for the content.
 */
function row({ id, revision, path, content, changedAt }: StoredFile) {
  return { id, revision, path, size: content.size, updated_at: changedAt };
}
