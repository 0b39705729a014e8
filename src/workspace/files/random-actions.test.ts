// Any series of saves and file actions, some of them cut off by the end of the process, keeps
// every text that was ever saved: in a file, in the Trash, or as a version.

import { lstatSync, mkdirSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { atEachStep, failing, skipSyncing } from "../../core/files/testing/file-faults";
import { moveInProcess } from "./testing/move-in-process";
import { keptTexts, workFolder } from "./testing/work-folder";

skipSyncing();
vi.spyOn(console, "error").mockImplementation(() => {}); // a dead process has nothing to say

const kinds = ["rename", "move", "move", "trash", "restore", "mkdir", "copy"] as const;

// In these, files also leave folders that are moved later.
test.each([18, 21, 37, 57])("series %i", async (seed) => {
  const random = randomNumbers(seed);
  const pick = <Item>(items: readonly Item[]): Item => items[Math.floor(random() * items.length)]!;
  const newName = () => pick(["a", "b", "c"]) + pick([".txt", "1.txt", "2.txt"]);
  const { at, save, start, store, visible } = workFolder();
  for (const folder of ["A/B", "C"]) mkdirSync(at(folder), { recursive: true });
  const log: string[] = [];
  const saved: string[] = [];

  async function saveFile(files: string[], folders: string[]) {
    const text = `text ${saved.length}`;
    if (files.length > 0 && random() < 0.7) {
      const { id } = await store.open(at(pick(files)));
      await store.save(id, { kind: "text", text });
      store.close(id);
    } else {
      const file = `${pick(folders)}/${newName()}`;
      if (visible().includes(file)) return;
      await save(file, text);
    }
    saved.push(text);
  }

  for (let round = 0; round < 40; round += 1) {
    const entries = visible();
    const isFolder = (name: string) => lstatSync(at(name)).isDirectory();
    const folders = entries.filter(isFolder);
    const files = entries.filter((name) => !isFolder(name));
    if (random() < 0.4) {
      await saveFile(files, folders);
      continue;
    }
    const { actions, perform } = start({ move: moveInProcess });
    const trashed = (await actions.trash()).items.map(({ id }) => id);
    const kind = pick(kinds);
    const source = kind === "mkdir" || kind === "restore" ? undefined : pick(entries);
    const more = { folder: pick(folders), trashId: trashed.length > 0 ? pick(trashed) : "" };
    const name = kind === "rename" || kind === "mkdir" ? newName() : undefined;
    const death = random() < 0.4 ? 1 + Math.floor(random() * 120) : Infinity;
    log.push(`${kind} ${source} to ${more.folder}, ends at step ${death}`);
    const act = () => perform(kind, source, { ...more, ...(name && { name }) });
    // Many are refused, which is part of the life of files.
    await atEachStep(failing(death, "killed", true), act).catch(() => {});

    expect(await start({ move: moveInProcess }).recover(), log.join("\n")).toEqual([]);
    const kept = new Set(keptTexts(store).flatMap((line) => line.split(" < ")));
    expect(
      [...saved].filter((text) => !kept.has(text)),
      log.join("\n"),
    ).toEqual([]);
  }
});

/** The same numbers for the same seed. */
function randomNumbers(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state * 1_103_515_245 + 12_345) % 2 ** 31;
    return state / 2 ** 31;
  };
}
