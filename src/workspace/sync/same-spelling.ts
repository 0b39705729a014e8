// Two names that differ only in letter case can't stand beside each other on every computer.
// Where the two sides have one each, the server's stays, and ours goes on from another place.

import { isAboutOneEntry } from "./one-entry";
import { followRemoval, giveOtherName } from "./put-aside";
import { finder } from "./remote-files";
import type { RunningCycle } from "./running-cycle";
import type { BothSides } from "./workspace-sync";

export async function settleSpellings(cycle: RunningCycle, sides: BothSides): Promise<void> {
  const { local, remote } = sides;
  const takesPart = (path: string) => cycle.modeFor(path) !== "off";
  const onlyHere = [...local.keys()].filter((path) => !remote.has(path) && takesPart(path));
  if (onlyHere.length === 0) return;
  const find = finder(sides);
  const spellings = new Map(
    [...remote.keys()].filter(takesPart).map((path) => [path.toLowerCase(), path]),
  );
  for (const path of onlyHere) {
    const there = spellings.get(path.toLowerCase());
    const base = cycle.memory.files.get(path);
    // What was only moved on the server moves here next.
    if (there === undefined || (base && find(base.id, path))) continue;
    try {
      const why = `The server has another file with this name, spelled “${there}”.`;
      // What both sides had was removed there before the other one came.
      if (base) await followRemoval(cycle, path, local.get(path)!);
      else await giveOtherName(cycle, path, why);
      local.delete(path);
    } catch (error) {
      if (!isAboutOneEntry(error)) throw error;
      cycle.waiting.addInDoubt(path, error, [there]);
    }
  }
}
