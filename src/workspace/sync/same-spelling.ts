// Two names that differ only in letter case can't stand beside each other on every computer.
// Where the two sides have one each, the server's stays, and ours goes on from another place.

import { validBase } from "./local-operations";
import { isAboutOneEntry } from "./one-entry";
import { giveOtherName } from "./put-aside";
import type { BothSides, WorkspaceSync } from "./workspace-sync";

export async function settleSpellings(client: WorkspaceSync, sides: BothSides): Promise<void> {
  const { local, remote } = sides;
  const takesPart = (path: string) => client.modeFor(path) !== "off";
  const onlyHere = [...local.keys()].filter((path) => !remote.has(path) && takesPart(path));
  if (onlyHere.length === 0) return;
  const spellings = new Map(
    [...remote.keys()].filter(takesPart).map((path) => [path.toLowerCase(), path]),
  );
  const { files, localOperations } = client.memory;
  const others = onlyHere.filter((path) => {
    const there = spellings.get(path.toLowerCase());
    // What was only renamed on the server is renamed here next.
    return there !== undefined && files.get(path)?.id !== remote.get(there)!.id;
  });
  if (others.length === 0) return;

  const operation = crypto.randomUUID();
  for (const path of others) {
    const there = spellings.get(path.toLowerCase())!;
    const { id, revision } = remote.get(there)!;
    const base = files.get(there);
    const isRenamed =
      validBase(base) &&
      base.id === id &&
      base.revision === revision &&
      !local.has(there) &&
      client.modeFor(path) === "two-way";
    if (isRenamed) {
      // Another program has renamed it here. The next cycle tells the server as if it had been us.
      localOperations.set(there, { operation, kind: "move", destination: path, base: { ...base } });
      client.waiting.add([path, there]);
      continue;
    }
    try {
      const why = `The server has another file with this name, spelled “${there}”.`;
      await giveOtherName(client, path, why);
      local.delete(path);
    } catch (error) {
      if (!isAboutOneEntry(error)) throw error;
      client.waiting.addInDoubt(path, (error as Error).message, [there]);
    }
  }
  client.memory.save();
}
