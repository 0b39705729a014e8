/*
 * Sends requests to a test server and checks the answers and what its store holds afterwards. Each
 * test begins with `pairedServer`, which pairs a client and gives back the store as `files`, next
 * to helpers that send requests with the client's token. Changes made straight through `files`, or
 * by an injected fault, happen without the client's knowledge. Ids, revisions and snapshots from
 * one answer go into later requests, so the steps within a test depend on their order.
 */
import { createHash, randomUUID } from "node:crypto";
import { expect, test } from "vitest";
import { ask } from "./ask";
import { serverForTest } from "./server-for-test";

const folder = "Tamwick Zezavav";

async function pairedServer() {
  const server = await serverForTest();
  const { token } = server.pairing.pair("sync");
  return {
    server,
    files: server.files,
    // Turns "GET /files" into "GET /api/native/files". A string as the pattern replaces the first
    // blank and no other.
    to: (address: string, json?: unknown, headers?: Record<string, string>) =>
      ask(server, address.replace(" ", " /api/native"), { token, json, headers }),
    // Here the body is raw bytes, and the header says where in the upload they begin.
    chunk: (upload: string, offset: number, text: string) =>
      ask(server, `PUT /api/native/uploads/${upload}`, {
        token,
        bytes: Buffer.from(text),
        headers: { "Upload-Offset": String(offset) },
      }),
  };
}

test("pages show the list as it was at the first one, until it is forgotten", async () => {
  const { server, files, to } = await pairedServer();
  for (const name of ["a", "b", "c", "d", "e"]) files.save(`${folder}/${name}.txt`, name);
  // Five files make pages of 2, 2 and 1. The size is set on the store because the request's header
  // says 1000 in any case.
  files.filesPerPage = 2;
  const read = async () => {
    const paths: string[] = [];
    let next: string | null = null;
    let snapshot: string | undefined;
    do {
      // The first request names neither a place nor a snapshot; later ones send back both as the
      // last answer gave them.
      const { json } = await to(`GET /files${next ? `?after=${next}` : ""}`, undefined, {
        "X-Tamwick-Sync-Page-Size": "1000",
        ...(snapshot && { "X-Tamwick-Sync-Snapshot": snapshot }),
      });
      if (snapshot && json.snapshot !== snapshot) return "changed";
      snapshot = json.snapshot;
      next = json.next;
      // The fifth character from the end is the letter before ".txt".
      paths.push(...json.files.map(({ path }: { path: string }) => path.at(-5)));
    } while (next);
    return paths.sort().join("");
  };
  const on = "GET /api/native/files";
  // The first page passes, then e.txt goes away right before the second is made. The list already
  // begun still has five names; the next one, begun afresh, has four.
  server.inject({ kind: "meanwhile", on, skip: 1, run: () => files.remove(`${folder}/e.txt`) });
  expect(await read()).toBe("abcde");
  expect(await read()).toBe("abcd");
  server.inject({ kind: "changed list", on, skip: 1 });
  expect(await read()).toBe("changed");

  // Comes last because this fault strikes on every route and doesn't wear out after one request.
  server.inject({ kind: "older server" });
  const plain = await to("GET /files", undefined, { "X-Tamwick-Sync-Page-Size": "1000" });
  expect(plain.json).toHaveLength(4);
  expect(plain.headers).not.toHaveProperty("x-tamwick-sync-folders");
});

test("an upload goes on where it broke off, and replaces only what it rests on", async () => {
  const { server, files, to, chunk } = await pairedServer();
  // Twelve bytes make three chunks, at 0, 4 and 8.
  files.chunkSize = 4;
  const content = "twelve bytes";
  const sha256 = createHash("sha256").update(content).digest("hex");
  const path = `${folder}/Notes/a.txt`;
  // Without a base this sends the same body each time, so it finds the upload that is already
  // under way.
  const begin = (base?: object) => to("POST /uploads", { path, total: 12, sha256, ...base });

  const { uploadId } = (await begin()).json;
  // The chunk at 0 passes. The one at 4 is stored but its answer is lost, so the client sees a
  // failure while the server stands at 8.
  server.inject({ kind: "lost after the work", on: "PUT /api/native/uploads/:id", skip: 1 });
  await chunk(uploadId, 0, "twel");
  await expect(chunk(uploadId, 4, "ve b")).rejects.toThrow();
  expect((await begin()).json).toEqual({ uploadId, chunkSize: 4, offset: 8 });
  expect((await chunk(uploadId, 8, "ytes")).json).toEqual({ offset: 12 });
  const { json: saved } = await to(`POST /uploads/${uploadId}/complete`, {});
  expect(files.text(path)).toBe(content);

  // The base is compared at completion and not before, so a stale one still gets through the
  // beginning and the three chunks.
  const replace = async (baseRevision: number) => {
    const { uploadId: next } = (await begin({ baseId: saved.id, baseRevision })).json;
    for (const [offset, text] of [
      [0, "twel"],
      [4, "ve b"],
      [8, "ytes"],
    ] as const)
      // prettier-ignore
      await chunk(next, offset, text);
    return (await to(`POST /uploads/${next}/complete`, {})).status;
  };
  // Saving again keeps the id and raises the revision by one: the first base below is now out of
  // date, the second fits.
  files.save(path, "newer");
  expect(await replace(saved.revision)).toBe(409);
  expect(await replace(saved.revision + 1)).toBe(200);
});

test("a file is read, renamed and deleted only as the client last saw it", async () => {
  const { files, to } = await pairedServer();
  const { id } = files.save(`${folder}/ä b.txt`, "text");
  // Percent-encoding keeps the path within what a header can carry: a blank becomes %20.
  const header = (path: string) => ({ "X-Tamwick-Sync-File-Path": encodeURIComponent(path) });
  const read = (revision: number, path: string) =>
    to(`GET /files/${id}?revision=${revision}`, undefined, header(path));
  // No `source` is sent, so the id and the revision alone say which file is meant.
  const move = (revision: number, name: string) =>
    to(`PATCH /files/${id}/path`, { revision, path: `${folder}/${name}` });

  expect((await read(1, `${folder}/ä b.txt`)).text).toBe("text");
  files.save(`${folder}/taken.txt`, "");
  // Another file has this name in small letters, which counts as taken.
  expect((await move(1, "Taken.txt")).status).toBe(409);
  // The file's own name in another letter case is no obstacle.
  const { json } = await move(1, "Ä B.txt");
  expect(json).toEqual({ id, revision: 2, path: `${folder}/Ä B.txt` });
  expect((await read(1, json.path)).status).toBe(409);
  expect((await to(`DELETE /files/${id}`, { revision: 1, path: json.path })).status).toBe(409);
  expect((await to(`DELETE /files/${id}`, { revision: 2, path: json.path })).status).toBe(200);
  // Once deleted, the id is unknown: 404, and not the 409 of a stale revision.
  expect((await read(2, json.path)).status).toBe(404);
});

test("a folder moves with its files, once, however often it is asked for", async () => {
  const { files, to } = await pairedServer();
  files.save(`${folder}/Old/Deep/b.txt`, "b");
  files.save(`${folder}/Old/a.txt`, "a");
  const rows = (kind: "files" | "folders") =>
    files.tree(`${folder}/Old`).flatMap((entry) => {
      const { id, path } = entry;
      if (entry.kind === "file")
        return kind === "files" ? { id, revision: entry.revision, path } : [];
      return kind === "folders" ? { id, path, parentId: entry.parentId } : [];
    });
  const root = files.at(folder)!.id;
  const move = {
    version: 2,
    operationId: randomUUID(),
    issuedAt: Date.now(),
    source: `${folder}/Old`,
    destination: `${folder}/New`,
    folderId: files.at(`${folder}/Old`)!.id,
    sourceParentId: root,
    destinationParentId: root,
    folders: rows("folders"),
    files: rows("files"),
  };
  const send = (body: object) => to("PATCH /folders/move-path-v2", body);
  // One file is left out here. A refused move leaves no receipt, so the same operation id still
  // works below.
  expect((await send({ ...move, files: [move.files[0]] })).status).toBe(409);

  const { json: receipt } = await send(move);
  const moved = [files.at(`${folder}/New/a.txt`), files.at(`${folder}/New/Deep/b.txt`)];
  // Built by hand to check the digest independently. Each text begins with the id, so sorting the
  // texts sorts the rows by id; the move raised both revisions from 1 to 2.
  const texts = moved
    .map((file) => `{"id":"${file!.id}","revision":2,"path":"${file!.path}"}`)
    .sort();
  expect(receipt).toMatchObject({ folderCount: 2, fileCount: 2, parentId: root });
  expect(receipt.filesSha256).toBe(
    createHash("sha256")
      .update(`[${texts.join(",")}]`)
      .digest("hex"),
  );
  // Nothing is left at the source by now, so the answer has to come from the kept receipt.
  expect((await send(move)).json).toEqual({ ...receipt, replayed: true });
  expect((await send({ ...move, destination: `${folder}/Third` })).status).toBe(409);
});

test("folders are made, renamed and removed as the client last saw them", async () => {
  const { files, to } = await pairedServer();
  const { json: root } = await to("POST /folders", { path: folder, parentId: null });
  const made = await to("POST /folders", { path: `${folder}/Trips`, parentId: root.id });
  const { id } = made.json;
  expect(made.json).toEqual({ id, path: `${folder}/Trips`, parentId: root.id, empty: true });
  expect((await to("POST /folders", { path: `${folder}/trips`, parentId: root.id })).status).toBe(
    409,
  );

  const move = {
    source: `${folder}/Trips`,
    destination: `${folder}/Travel`,
    files: [],
    folderId: id,
    sourceParentId: root.id,
    destinationParentId: root.id,
    folders: [{ id, path: `${folder}/Trips`, parentId: root.id }],
  };
  const { source, destination } = move;
  expect((await to("PATCH /folders/move-path", move)).json).toEqual({
    source,
    destination,
    files: [],
    folderId: id,
    parentId: root.id,
    folders: [{ id, path: destination, parentId: root.id, empty: true }],
  });
  // Unlike the move above, a change of letter case works with files inside, and raises their
  // revisions.
  const file = files.save(`${destination}/a.txt`, "a");
  const upper = `${folder}/TRAVEL`;
  const { json: renamed } = await to("PATCH /folders/case-path", {
    source: destination,
    destination: upper,
    files: [{ id: file.id, revision: 1, path: file.path }],
  });
  expect(renamed.files).toEqual([{ id: file.id, revision: 2, path: `${upper}/a.txt` }]);
  // The path must match letter for letter, and the folder is spelt in capitals now.
  expect((await to(`DELETE /folders/${id}`, { path: destination, parentId: root.id })).status).toBe(
    409,
  );
  expect((await to(`DELETE /folders/${id}`, { path: upper, parentId: root.id })).json).toEqual({
    removed: true,
    id,
    path: upper,
    parentId: root.id,
  });
  expect(files.files()).toEqual([]);
});
