// Two names that differ only in letter case can't stand beside each other on every computer.
// The cycle that finds them ends and says so. It leaves them so that the next one goes on.

import { validBase } from "./local-operations";
import { conflictCopy } from "./put-aside";
import type { BothSides, WorkspaceSync } from "./workspace-sync";

export function assertSameSpelling(client: WorkspaceSync, { local, remote }: BothSides): void {
  const onlyHere = [...local.keys()].filter((path) => !remote.has(path));
  if (onlyHere.length === 0) return;
  const spellings = new Map([...remote.keys()].map((path) => [path.toLowerCase(), path]));
  const others = onlyHere.filter((path) => spellings.has(path.toLowerCase()));
  if (others.length === 0) return;

  const { files, localOperations } = client.memory;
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
    // Another program has renamed it here. The server is told as if it had been done by us.
    if (isRenamed)
      localOperations.set(there, { operation, kind: "move", destination: path, base: { ...base } });
    else conflictCopy(client, path);
  }
  client.memory.save();
  throw new Error(`Local and remote names differ only by case: ${others[0]}`);
}
