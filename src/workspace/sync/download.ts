// Brings one revision of a file from the server. It is written beside its place, and gets
// there only when it is whole. Nothing is ever written over: what stood there is put aside
// first.

import { createHash } from "node:crypto";
import { linkSync, lstatSync, mkdirSync, rmSync } from "node:fs";
import { open } from "node:fs/promises";
import path from "node:path";
import { entryAt } from "../../core/files/entry-at";
import { keepAccess } from "../../core/files/keep-access";
import { assertMayChange } from "../../core/files/may-change";
import type { OpenFolder } from "../../core/files/open-folder";
import { openSafeFolder } from "../../core/files/open-safe-folder";
import { quietly } from "../../core/files/quietly";
import { safePath } from "../../core/files/safe-path";
import { syncFolder } from "../../core/files/sync-folder";
import { isRevision, isServerId } from "./file-list";
import { hasMovedAway } from "./folders/folder-context";
import { hashedAs, hashedFile, isStill } from "./hashed-file";
import { aboutOneEntry, isDiskFull, savedMeanwhile } from "./one-entry";
import { conflictCopy, makeRoom } from "./put-aside";
import type { ServerFileRow } from "./server-rows";
import type { RunningCycle } from "./running-cycle";

const videoName =
  /\.(mp4|m4v|mkv|mov|avi|webm|wmv|mpg|mpeg|m2ts|mts|flv|ogv|3gp|3g2|asf|vob|m2v|mpv|mxf|f4v|divx|m3u8|mpd)$/i;
const videoType = /^(video\/.*|application\/(vnd\.apple\.mpegurl|x-mpegurl|dash\+xml)(;.*)?)$/i;

/**
 * Gives the hash of what is there now. `null` for a video, which stays on the server to be streamed,
 * and where people have just moved the folder. `replaced` is the file that the scan found there.
 */
export async function download(
  cycle: RunningCycle,
  row: ServerFileRow,
  replaced?: Replaced,
): Promise<string | null> {
  if (!isServerId(row.id) || !isRevision(row.revision) || !isRevision(row.size))
    throw aboutOneEntry("Invalid sync download metadata; local file retained");
  if (staysOnServer(row.path)) return null;
  cycle.assertLocalCommit();
  const target = safePath(cycle.root, row.path);
  const folder = path.dirname(target);
  if (entryAt(folder)) assertMayChange(folder); // the server needn't send it in vain

  const answer = await requestRevision(cycle, row, row.path);
  try {
    cycle.assertLocalCommit();
    if (videoType.test(answer.headers.get("Content-Type") ?? "")) return null;
    // Beside what was taken elsewhere, it would be a second one. The next cycle finds both there.
    if ((replaced && !entryAt(target)) || (await hasMovedAway(cycle, row.path))) return null;
    const folder = openFolderFor(cycle, row.path);
    const place = folder.at(path.posix.basename(row.path));
    return await received(answer, folder, {
      size: row.size,
      publish: (received) =>
        publishDownload(cycle, row.path, { ...received, folder, place, replaced }),
    });
  } finally {
    if (!answer.body?.locked) await answer.body?.cancel();
  }
}

/** Films are streamed, and never downloaded by sync. */
export function staysOnServer(path: string): boolean {
  return videoName.test(path);
}

/** `relative` is where the server has the file. */
export function requestRevision(
  cycle: RunningCycle,
  { id, revision }: Pick<ServerFileRow, "id" | "revision">,
  relative: string,
): Promise<Response> {
  const path = encodeURIComponent(cycle.serverPath(relative));
  return cycle.request(`/files/${id}?revision=${revision}`, {
    headers: { "X-Tamwick-Sync-File-Path": path },
  });
}

/** The folder around a file. One that is made anew is another one than that of its receipt. */
export function openFolderFor(cycle: RunningCycle, relative: string): OpenFolder {
  const { memory, root } = cycle;
  return openSafeFolder(root, relative, (folder, place) => {
    if (entryAt(place)) return;
    cycle.assertLocalCommit();
    if (memory.folders.has(folder)) memory.folders.delete(folder);
    mkdirSync(place);
  });
}

type Received = {
  temporary: string;
  /** The same file, still open: by its path, others could exchange it. */
  file: number;
  hash: string;
};

type Receiving = {
  /** In bytes. */
  size: number;
  /** Afterwards the temporary file goes. */
  publish: (received: Received) => Promise<void>;
};

/** Writes an answer into this folder, which is closed in the end. Gives its hash. */
async function received(
  answer: Response,
  folder: OpenFolder,
  { size, publish }: Receiving,
): Promise<string> {
  const temporary = folder.at(`.tamwick-${crypto.randomUUID()}.part`);
  try {
    const file = await open(temporary, "wx", 0o600);
    const bytes = createHash("sha256");
    try {
      let count = 0;
      for await (const piece of answer.body ?? []) {
        count += piece.length;
        if (count > size)
          throw aboutOneEntry("Download exceeds its declared size; local file retained");
        bytes.update(piece);
        await file.writeFile(piece);
      }
      if (count !== size) throw aboutOneEntry("Incomplete download");
      // After a power cut, an empty file must not pass for the user's latest version.
      await file.sync();
      const hash = bytes.digest("hex");
      await publish({ temporary, file: file.fd, hash });
      return hash;
    } finally {
      await file.close();
    }
  } finally {
    quietly(() => rmSync(temporary, { force: true }));
    folder.close();
  }
}

type Replaced = {
  /** The hash of what both sides had last: a file that is still like that becomes an earlier version. */
  agreed: string | undefined;
};

type Downloaded = Received & {
  folder: OpenFolder;
  /** Where the file goes in it. */
  place: string;
  replaced: Replaced | undefined;
};

async function publishDownload(
  cycle: RunningCycle,
  relative: string,
  { folder, place, temporary, file, hash, replaced }: Downloaded,
): Promise<void> {
  const {
    root,
    knowledge: { fingerprints },
  } = cycle;
  cycle.assertLocalCommit();
  assertCanLink(temporary, folder);

  let copy: string | undefined;
  if (entryAt(place)) {
    const there = await hashedFile(place, () => cycle.assertOpen());
    fingerprints.set(relative, there);
    cycle.assertLocalCommit();
    const agreed = replaced?.agreed;
    // Where the server still has what both sides had, only ours is newer: it goes there next.
    if (there.hash === hash || hash === agreed) return;
    keepAccess(place, file);
    if (there.hash === agreed) copy = makeRoom(cycle, relative, there);
    else {
      const conflict = conflictCopy(cycle, relative);
      copy = conflict && path.join(root, conflict);
    }
  } else if (replaced) throw savedMeanwhile();
  try {
    cycle.assertLocalCommit();
    linkSync(temporary, place);
  } catch (error) {
    if (copy && entryAt(copy) && !entryAt(place)) linkBack(copy, place);
    if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
    throw copy
      ? aboutOneEntry(
          "The local file changed while syncing. It was retained and the previous copy is in recovery.",
          error,
        )
      : savedMeanwhile(error);
  }
  rmSync(temporary);
  // Otherwise, after a power cut, the file could be gone here and count as deleted.
  syncFolder(folder.at("."));
  const status = lstatSync(place);
  // Another program may have moved the folder away with it.
  if (!isStill(safePath(root, relative), status)) throw savedMeanwhile();
  fingerprints.set(relative, hashedAs(hash, status));
}

/** Found out before anything is put aside. */
function assertCanLink(temporary: string, folder: OpenFolder) {
  const probe = folder.at(`.tamwick-${crypto.randomUUID()}.publish`);
  try {
    linkSync(temporary, probe);
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    if (isDiskFull(error)) throw error;
    throw aboutOneEntry(
      `This sync folder cannot publish downloads safely; the local file is unchanged. ${code}`,
      error,
    );
  } finally {
    rmSync(probe, { force: true });
  }
}

/** The copy aside goes again, so that the file has one name only. */
function linkBack(copy: string, target: string) {
  linkSync(copy, target);
  rmSync(copy);
}
