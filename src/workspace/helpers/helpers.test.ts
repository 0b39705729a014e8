// The helpers are real processes here. One that is killed at any line leaves the entry in
// its old place, in its new one, or where its caller knows to look.

import {
  appendFileSync,
  existsSync,
  linkSync,
  mkdirSync,
  readFileSync,
  readdirSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { open } from "node:fs/promises";
import path from "node:path";
import { expect, test, vi } from "vitest";
import { sha256 } from "../../core/files/sha256";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { captureFor, moveWorkspaceEntry } from "./move-entry";
import { retireVerifiedFile } from "./retire-file";
import { executeRetirement, type RunHelper } from "./run-helper";
import {
  killedAtLine,
  savedAtChange,
  withHiddenFiles,
  withNumberedNames,
  withoutLinks,
} from "./testing/killed-helper";

/**
 * Each test gets a workspace of its own with four entries: two folders at the top, a folder in one
 * of them and the letter. Tests that compare the whole list of entries count on exactly these.
 */
function workspace() {
  const root = scratchFolder();
  mkdirSync(path.join(root, "Old place/with a folder"), { recursive: true });
  mkdirSync(path.join(root, "New place"));
  // Umlaut, spaces and quotes in the name have to reach the helper unharmed. The text is six bytes
  // long, which `verified` relies on.
  writeFileSync(path.join(root, "Old place/Brief ü 'x'.txt"), "letter");
  return root;
}

const letter = "Old place/Brief ü 'x'.txt";
const moved = "New place/Brief.txt";
const read = (root: string, relative: string) => readFileSync(path.join(root, relative), "utf8");
/** Everything below a folder, hidden entries included. */
const entries = (root: string) => readdirSync(root, { recursive: true }).map(String).sort();

test("files and folders move, and leave nothing hidden", async () => {
  const root = workspace();
  expect(await moveWorkspaceEntry(root, letter, moved)).toMatchObject({ moved: true, path: moved });
  // The target folder already holds the moved letter, so a folder also has to fit in beside other
  // entries.
  await moveWorkspaceEntry(root, "Old place", "New place/Old");
  // The whole list is compared, so a private folder left behind by either move would fail here.
  expect(entries(root)).toEqual([
    "New place",
    moved,
    "New place/Old",
    "New place/Old/with a folder",
  ]);
});

// Here `os.link` makes a copy with another inode, and `renameat2` is refused. The helper therefore
// can't recognise the second name by the number in its request, and still has to end with one
// letter and no spare copy.
test("a file also moves where each of its names has a number of its own", async () => {
  const root = workspace();
  await moveWorkspaceEntry(root, letter, moved, { executeFile: withNumberedNames });
  expect(entries(root)).toEqual(["New place", moved, "Old place", "Old place/with a folder"]);
  expect(read(root, moved)).toBe("letter");
});

// With neither `renameat2` nor hard links the helper has no way left that surely replaces nothing.
// It must give up, put the letter back and take its private folder away.
test("a file stays in its place where it can't have a second name", async () => {
  const root = workspace();
  const move = moveWorkspaceEntry(root, letter, moved, { executeFile: withoutLinks });
  await expect(move).rejects.toThrow("The move was stopped because");
  expect(entries(root)).toEqual(["New place", "Old place", letter, "Old place/with a folder"]);
});

// Links, renames and removals are counted, and just before the given one another file is renamed
// over the letter.
test.each([1, 2, 3, 4, 5])("what is saved before change %i of a move is kept", async (change) => {
  const root = workspace();
  const executeFile = savedAtChange(change, path.join(root, letter), "newer");
  // Whether the move succeeds or fails depends on the moment, so either is accepted. Only the
  // saved text matters, and since nothing but the hook writes "newer", the helper must really have
  // got as far as that change.
  await moveWorkspaceEntry(root, letter, moved, { executeFile }).catch(() => {});
  expect(read(root, letter)).toBe("newer");
});

// The first case lets the guard pass, so the helper itself has to notice the occupied destination.
// In the second the guard throws, and its own sentence has to reach the user instead of the
// general one.
test.each<[string, (root: string) => void, string]>([
  [
    "a new file at the destination",
    (root) => writeFileSync(path.join(root, moved), "other"),
    "The move was stopped because the source, destination or access changed.",
  ],
  [
    "a refusal of the caller",
    () => {
      throw new Error("Close the tab.");
    },
    "Close the tab.",
  ],
])("%s at the last moment stops a move", async (_, interfere, message) => {
  const root = workspace();
  // `assertReady` runs once, after the helper's "READY" and before its "COMMIT", which is the
  // latest moment a test can step in.
  const assertReady = () => interfere(root);
  await expect(moveWorkspaceEntry(root, letter, moved, { assertReady })).rejects.toThrow(message);
  expect(read(root, letter)).toBe("letter");
  expect(entries(root).filter((name) => name.includes("tamwick"))).toEqual([]);
});

test("a move helper killed at any line leaves the file where its caller can find it", async () => {
  const places = new Set<string>();
  // Every round starts afresh and kills the helper one line later, until the count is larger than
  // the number of lines it runs and the move finishes.
  for (let line = 1; !places.has("finished"); line += 1) {
    const root = workspace();
    // Chosen beforehand, because a killed helper can't tell where it put the letter. It is
    // defined, as the letter doesn't lie in a private folder yet.
    const capture = captureFor(letter)!;
    const executeFile = killedAtLine(line);
    const outcome = await moveWorkspaceEntry(root, letter, moved, { capture, executeFile }).then(
      () => "finished",
      (error: { code: string }) => error.code,
    );
    // The letter has to be in exactly one of the three places: `others` would hold a second one,
    // and reading `place` fails if there is none.
    const [place, ...others] = [letter, moved, capture].filter((each) =>
      existsSync(path.join(root, each)),
    );
    expect(others).toEqual([]);
    expect(read(root, place!)).toBe("letter");
    // The recovery code has to come when the letter is in the private folder, and at no other
    // time.
    expect(outcome === "WORKSPACE_MOVE_RECOVERY").toBe(place === capture);
    // The private folder has a random name, so its path is noted under one fixed word.
    places.add(outcome).add(place!.replace(/.*tamwick.*/, "captured"));
  }
  // Without this the loop could pass although no kill ever hit the time between capture and
  // arrival.
  expect([...places]).toEqual(expect.arrayContaining([letter, "captured", moved]));
});

const verified = { size: 6, hash: sha256("letter") };

test("a verified file is removed, and nothing else is", async () => {
  const root = workspace();
  await retireVerifiedFile(root, letter, verified);
  expect(entries(root)).toEqual(["New place", "Old place", "Old place/with a folder"]);
});

const inUse = "Close other editors and retry.";

// "lettex" has six bytes like "letter", so only the hash can tell them apart, and that takes the
// helper. The other two are refused before it starts: one has seven bytes, the other two links.
test.each<[string, (file: string) => void, string]>([
  ["with other content", (file) => writeFileSync(file, "lettex"), inUse],
  ["that grew", (file) => appendFileSync(file, "!"), "identity changed"],
  ["with a second name", (file) => linkSync(file, `${file}.2`), "has additional links"],
])("a file %s is kept", async (_, change, message) => {
  const root = workspace();
  const file = path.join(root, letter);
  change(file);
  // Read after the change, since what must survive differs: "lettex", "letter!" or "letter".
  const content = read(root, letter);
  await expect(retireVerifiedFile(root, letter, verified)).rejects.toThrow(message);
  expect(read(root, letter)).toBe(content);
  expect(entries(root).filter((name) => name.includes("tamwick"))).toEqual([]);
});

// Removing only renames here until the helper exits, so its private folder isn't empty while it
// runs. The caller has to clear that folder afterwards, and the list shows that it did.
test("a changed file is back in its place also where a disk hides what is removed and open", async () => {
  const root = workspace();
  writeFileSync(path.join(root, letter), "lettex");
  const executeFile = withHiddenFiles;
  await expect(retireVerifiedFile(root, letter, verified, { executeFile })).rejects.toThrow(inUse);
  expect(entries(root)).toEqual(["New place", "Old place", letter, "Old place/with a folder"]);
});

test("another program that opens the file for writing gets it back", async () => {
  const root = workspace();
  let writing: Promise<void> | undefined;
  let isWritten = false;
  // Asked while the helper works, and once more before it may remove the file.
  const assertCurrent = async () => {
    const held = readdirSync(root).find((name) => name.startsWith(".tamwick-retire-"));
    // Before the capture there is no such folder, and the made-up name leads to no file, so the
    // check passes and the helper goes on.
    const payload = path.join(root, held ?? "not yet", "payload");
    const status = statSync(payload, { throwIfNoEntry: false });
    if (!status) return;
    // The check runs many times, but the file is opened once. The promise isn't awaited here: the
    // opening may have to wait for the helper, which in turn waits for this check.
    writing ??= open(payload, "a").then(async (file) => {
      await file.write("!");
      await file.close();
      isWritten = true;
    });
    // The system lets the program wait, and tells the helper about it.
    const isWaiting = new RegExp(`LEASE +BREAKING.*:${status.ino} `);
    // Passing earlier could give the helper its "COMMIT" before the other program's request has
    // reached the system.
    await expect
      .poll(() => isWritten || isWaiting.test(readFileSync("/proc/locks", "utf8")))
      .toBe(true);
  };
  await expect(retireVerifiedFile(root, letter, verified, { assertCurrent })).rejects.toThrow(
    inUse,
  );
  // The opening may succeed only once the helper has let go, so the text is complete only after
  // this.
  await writing;
  expect(read(root, letter)).toBe("letter!");
});

test("a removal killed after it captured the file names the copy", async () => {
  let named = "";
  for (let line = 1; !named; line += 1) {
    const root = workspace();
    const failure = await retireVerifiedFile(root, letter, verified, {
      executeFile: killedAtLine(line),
    }).then(
      () => "",
      (error: Error) => error.message,
    );
    // A removal that succeeds gives an empty text, which ends the loop here if no kill ever led to
    // a recovery copy.
    expect(failure).not.toBe("");
    named = /preserved in (.*?)\. Restore/.exec(failure)?.[1] ?? "";
    // Until a copy is named, the letter must still be in its old place.
    expect(read(root, named || letter)).toBe("letter");
  }
});

test("no link on the way is followed, and other systems are refused", async () => {
  const root = workspace();
  // The link leads to a real folder of the same workspace, so the move would work if links were
  // followed.
  symlinkSync(path.join(root, "New place"), path.join(root, "Linked"));
  await expect(moveWorkspaceEntry(root, letter, "Linked/a.txt")).rejects.toThrow(
    "Sync does not follow links or junctions",
  );
  const executeFile = vi.fn<RunHelper>();
  const elsewhere = { platform: "darwin", executeFile };
  await expect(moveWorkspaceEntry(root, letter, moved, elsewhere)).rejects.toThrow("not supported");
  await expect(retireVerifiedFile(root, letter, verified, elsewhere)).rejects.toThrow("cannot");
  expect(executeFile).not.toHaveBeenCalled();
});

// The first ends without "READY", the second exceeds 65,536 characters, and the third fails after
// it got its "COMMIT", so the error of the process itself comes through.
test.each([
  ["says nothing", "pass", "did not request commit permission"],
  ["says too much", "print('x' * 100_000)", "Invalid retirement response."],
  ["fails", "print('READY', flush=True); input(); print('no'); exit(2)", "Command failed"],
])("a helper that %s has done nothing", async (_, script, message) => {
  const command = { command: "/usr/bin/python3", args: ["-I", "-c", script] };
  await expect(executeRetirement(command, { assertCurrent: () => {} })).rejects.toThrow(message);
});
