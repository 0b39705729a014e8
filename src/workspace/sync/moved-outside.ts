// Files that people have moved or renamed with another program, such as the system's file manager.
// Nobody tells sync, but what is gone from its place stands at a new one. It is noted as if the
// application had moved it, and stays the same file on the server. A wrong guess does no harm: both
// sides have the same contents at the same places afterwards, and only a history is another file's.
// But a text that is newer on the server would go along: to the name, perhaps, under which an editor
// keeps the earlier one while it saves. So a second cycle must find all as the first one did.

import path from "node:path";
import { takeTurns } from "../turns";
import type { FileBase } from "./sync-state";
import type { RunningCycle } from "./running-cycle";
import { WaitingPlaces } from "./waiting-places";
import type { BothSides } from "./workspace-sync";

type Contents = Iterable<readonly [place: string, file: { hash: string }]>;

export async function noteMovesOutside(
  { memory, modeFor, assertOpen, waiting, knowledge }: RunningCycle,
  { local, remote }: BothSides,
): Promise<void> {
  const { files } = memory;
  const before = knowledge.seemRenamed;
  const now = new Map<string, string>();
  knowledge.seemRenamed = now;
  const turn = takeTurns(assertOpen, 100);
  // By the places where people had them last.
  const gone = new Map<string, FileBase & { file: string }>();
  const edited = new Map<string, FileBase & { file: string }>();
  const movedBefore = new Set<string>();
  for (const [file, base] of files) {
    await turn();
    const place = base.away ? base.away.to : file;
    if (place === null || modeFor(file) !== "two-way") continue;
    if (base.away) movedBefore.add(place);
    const entry = local.get(place);
    if (entry?.hash !== base.hash) (entry ? edited : gone).set(place, { ...base, file });
  }
  // Files may have changed their names with each other: then each has the content of another one.
  const missing = new Set([...gone.values(), ...edited.values()].map(({ hash }) => hash));
  for (const [place, base] of edited)
    if (missing.has(local.get(place)!.hash)) gone.set(place, base);
  if (gone.size === 0) return;

  const newHere: [string, { hash: string }][] = [];
  for (const [place, entry] of local) {
    await turn();
    const base = files.get(place);
    const isKnown = (base && !base.away) || movedBefore.has(place);
    if ((!isKnown || gone.has(place)) && modeFor(place) === "two-way") newHere.push([place, entry]);
  }
  const moved = await movedFiles(gone, newHere, turn);
  const unsure = new WaitingPlaces();
  // Files that have changed their names with each other are only found together.
  unsure.tie([...moved].map(([place, to]) => [gone.get(place)!.file, to]));
  for (const [place, to] of moved) {
    const { file, id, revision } = gone.get(place)!;
    const row = remote.get(file);
    const isNewerThere = row?.id === id && row.revision !== revision;
    if (!isNewerThere || !isRenamed(file, to)) continue;
    const found = `${to}/${local.get(file)?.hash}`;
    now.set(file, found);
    if (before.get(file) !== found) unsure.add([file, to]);
  }
  for (const [place, { file, away }] of gone) {
    const to = moved.get(place);
    if (to !== undefined && unsure.has(file)) waiting.add([file, to]);
    else if (to !== undefined) memory.noteAway(file, to === file ? undefined : { to });
    // What was moved and is gone by now counts as any other file that is suddenly gone.
    else if (away && !away.wasGone && !local.has(place)) memory.noteAway(file, undefined);
  }
  memory.save();
}

/** Programs spell an “é” with one code point or with two, and some change letter cases. */
function nameSeen(place: string): string {
  return place.normalize().toLowerCase();
}

function isRenamed(file: string, to: string): boolean {
  return file !== to && path.dirname(file) === path.dirname(to);
}

/** Where files that are gone stand now, by their earlier places. `turn` is waited for at each step. */
export async function movedFiles(
  gone: Contents,
  newHere: Contents,
  turn: () => Promise<void> | undefined,
): Promise<Map<string, string>> {
  const moved = new Map<string, string>();
  /** By `nameSeen`. */
  const free = new Map<string, string>();
  const byContent = new Map<string, string[]>();
  for (const [place, { hash }] of newHere) {
    await turn();
    free.set(nameSeen(place), place);
    for (const key of [hash, hash + path.basename(place)])
      if (!byContent.get(key)?.push(place)) byContent.set(key, [place]);
  }
  const isFree = (place: string) => free.get(nameSeen(place)) === place;
  const withContent = (key: string) => {
    const places = byContent.get(key);
    while (places?.length && !isFree(places.at(-1)!)) places.pop();
    return places?.at(-1);
  };
  const folders = new Map<string, string>();
  const match = (file: string, place: string | undefined) => {
    if (place === undefined) return;
    free.delete(nameSeen(place));
    moved.set(file, place);
    const isSameName = path.basename(file) === path.basename(place);
    if (isSameName) folders.set(path.dirname(file), path.dirname(place));
  };

  for (const [file, { hash }] of gone) {
    await turn();
    if (byContent.get(hash)?.length === 1) match(file, withContent(hash));
  }
  // What was edited after its move, or has an equal, is found beside its earlier neighbours.
  for (const [file, { hash }] of gone) {
    await turn();
    if (moved.has(file)) continue;
    const [folder, name] = [path.dirname(file), path.basename(file)];
    const beside = path.posix.join(folders.get(folder) ?? folder, name);
    match(file, free.get(nameSeen(beside)) ?? withContent(hash + name) ?? withContent(hash));
  }
  return moved;
}
