// Plays everyday actions at random on two computers and in the web app of the server, which now
// and then fails or ends a pairing, while other programs save in between. In the end everybody must
// agree, file actions must work, and each text must be where people find it.

import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { setTimeout as after } from "node:timers/promises";
import type { SyncIssue, SyncRule } from "../../../core/model/connection-view";
import { organizerFile } from "../../../core/model/organizer";
import type { Fault } from "../../../testing/server/faults";
import type { TestServer } from "../../../testing/server/test-server";
import { randomNumbers } from "../../../testing/random-numbers";
import { isAtOrBelow } from "../../sync-rules";
import { Computer } from "./computer";

type SeriesOptions = {
  actions: number;
  /** Lost answers, refusals and restarts in between. */
  hasFaults?: boolean;
  /**
   * A cycle is ended while the server is at work for it, which the server may only be done with while
   * the next one runs.
   */
  hasInterruptions?: boolean;
  /** The server keeps no folders and renames nothing. */
  isOlder?: boolean;
  /** "Budget" stays on its computer, wherever it is moved. */
  hasRules?: boolean;
  /** Files are open in tabs now and then, and closed in the end. */
  hasTabs?: boolean;
  /** Other programs save files in the middle of a cycle or a file action. */
  hasOthers?: boolean;
  /** The server ends pairings now and then, and they begin anew. */
  hasPairings?: boolean;
  /**
   * People move and rename with the system's file manager: files, all files of a folder, or folders.
   * Nobody tells sync, and they go on working before it looks.
   */
  hasFileManager?: boolean;
  /** What else the application does on the disk of each computer. */
  alongside?: (name: string, folder: string) => Alongside;
  /** Told of each thing that happens. */
  onStep?: (step: string) => void;
};

export type Alongside = {
  /** Gives what it did. */
  act(): Promise<string>;
  sync(): Promise<unknown>;
  /** Run when all agree. Throws with what went wrong. */
  check(): Promise<void>;
  /** Nothing is written from then on. */
  close(): Promise<void>;
};

/** So many cycles each computer may need once everything works again. */
const mostRounds = 8;

const names = ["Plan", "Letter", "Budget"];
const archive = "Archive";
const routes = [
  "GET /api/native/files",
  "DELETE /api/native/files/:id",
  "PATCH /api/native/files/:id/path",
  "POST /api/native/uploads",
  "POST /api/native/uploads/:id/complete",
  "GET /api/native/folders",
  "POST /api/native/folders",
  "PATCH /api/native/folders/move-path-v2",
  "PATCH /api/native/folders/move-path",
  "DELETE /api/native/folders/:id",
];

/** Throws with what went wrong. The same seed always plays the same series. */
export async function playSeries(
  server: TestServer,
  seed: number,
  {
    actions,
    hasFaults = false,
    hasInterruptions = false,
    isOlder = false,
    hasRules = false,
    hasTabs = false,
    hasOthers = false,
    hasPairings = false,
    hasFileManager = false,
    alongside,
    onStep = () => {},
  }: SeriesOptions,
): Promise<void> {
  const remoteFolder = `Series ${seed}`;
  const disk = mkdtempSync(path.join(tmpdir(), "tamwick-series-"));
  const selections: SyncRule[] = [{ path: "", mode: "two-way" }];
  if (hasRules) selections.push({ path: "Budget", mode: "off" });
  const computers = ["one", "two"].map((name) => ({
    name,
    computer: new Computer(server, path.join(disk, name), { remoteFolder, selections }),
    other: alongside?.(name, path.join(disk, name)),
  }));
  const random = randomNumbers(seed);
  const pick = <Item>(items: readonly Item[]): Item => items[Math.floor(random() * items.length)]!;
  /** Each text, and where somebody wrote it. */
  const saved = new Map<string, string>();
  /** In files that are still as somebody made them, wherever they are by now. */
  const untouched = new Set<string>();
  /** Those that no server may ever see. */
  const kept = new Set<string>();
  const faults: { lift(): void }[] = [];
  const older = isOlder ? server.inject({ kind: "older server" }) : undefined;
  let wasMovedOutside = false;
  let isOver = false;
  let settled = 0;

  const isKept = (place: string) => computers.some(({ computer }) => computer.keepsHere(place));

  /** Does what the sentences ask for. */
  async function settle(computer: Computer, issues: SyncIssue[]) {
    for (const { path: place, error } of issues) {
      if (/Rename one of them|resolve their names/.test(error))
        await computer.move(place, below(parentOf(place), `settled ${(settled += 1)}`));
      if (error.includes("Put it into the Trash here")) await computer.trash(place);
      if (error.includes("make a new folder with this name")) computer.makeFolder(place);
      const [, nameThere] = /On the server, call it “(.+)”, too/.exec(error) ?? [];
      if (nameThere) server.files.move(`${remoteFolder}/${place}`, `${remoteFolder}/${nameThere}`);
      if (!error.includes("change the rule for")) continue;
      const isMeant = (rule: SyncRule) => isAtOrBelow(rule.path.toLowerCase(), place.toLowerCase());
      const rules = computer.rules.map((rule) =>
        isMeant(rule) ? { ...rule, path: place + rule.path.slice(place.length) } : rule,
      );
      await computer.restart(rules);
    }
  }

  async function sync({ name, computer }: (typeof computers)[number]): Promise<string | undefined> {
    if (random() < 0.4) {
      await computer.restart();
      onStep(`${name} restarts`);
    }
    try {
      const { issues } = await computer.sync();
      if (isOver) await settle(computer, issues);
      onStep(`${name} syncs ${issues.map(({ path, error }) => `(${path}: ${error})`).join(" ")}`);
      return undefined;
    } catch (error) {
      const { message } = error as Error;
      onStep(`${name} syncs: ${message}`);
      return message;
    }
  }

  /** On both computers and the server. */
  function everywhere(): [place: string, text: string | null][] {
    const here = computers.map(({ computer }) => computer.contents());
    return [...here, serverContents(server, remoteFolder)].flatMap(Object.entries<string | null>);
  }

  /** In any letter case. */
  function touch(place: string) {
    for (const [other, text] of everywhere())
      if (isAtOrBelow(other.toLowerCase(), place.toLowerCase())) untouched.delete(text ?? "");
  }

  function textsEverywhere(): Set<string | null> {
    return new Set(everywhere().map(([, text]) => text));
  }

  /** Where nobody has anything by now, earlier texts count as new ones. */
  async function putBack(place: string, act: () => unknown) {
    const isMeant = ([other]: [string, unknown]) =>
      isAtOrBelow(other.toLowerCase(), place.toLowerCase());
    const isFree = !everywhere().some(isMeant);
    const before = textsEverywhere();
    touch(place); // it may be written over
    await act();
    touch(place);
    for (const text of isFree ? textsEverywhere() : [])
      if (text && !before.has(text)) untouched.add(text);
  }

  /** What people see and move. */
  const contentsOf = (computer: Computer) =>
    Object.entries(computer.contents()).filter(([place]) => !isOwn(place));

  /** Rules go with what they name, and not with what leaves it. */
  function setFree(computer: Computer, place: string) {
    for (const [other, text] of contentsOf(computer))
      if (isAtOrBelow(other, place) && !computer.keepsHere(other)) kept.delete(text ?? "");
  }

  async function act(at: (typeof computers)[number]) {
    const { name, computer } = at;
    const contents = contentsOf(computer);
    const folders = ["", ...contents.filter(([, text]) => text === null).map(([place]) => place)];
    const files = contents.filter(([, text]) => text !== null).map(([place]) => place);
    const isFolder = random() < 0.4;
    const free = (folder: string) =>
      below(folder, isFolder ? pick(names) : `${pick(names).toLowerCase()}.txt`);
    const source = isFolder ? pick(folders.slice(1)) : pick(files);
    const actions = ["new", "edit", "rename", "move", "trash", "restore"] as const;
    const action = pick(isOlder ? actions : ([...actions, "case"] as const));
    if (hasTabs && random() < 0.3) {
      if (files.length === 0 || random() < 0.3) computer.closeTabs();
      else computer.open(pick(files));
      return onStep(`${name} opens or closes tabs`);
    }

    if (action === "restore") {
      const { items } = await computer.trashList();
      const { id, original } = pick(items) ?? {};
      if (!id || !original || !folders.includes(parentOf(original)) || computer.has(original))
        return;
      await putBack(original, () => computer.restore(id, original));
      setFree(computer, original);
      return onStep(`${name} restores ${original}`);
    }
    if (action === "new" || !source) {
      const place = free(pick(folders));
      if (computer.has(place)) return;
      if (isFolder) computer.makeFolder(place);
      else untouched.add(write(place));
      return onStep(`${name} makes ${place}`);
    }
    if (action === "edit" || action === "trash") touch(source);
    if (action === "edit") {
      if (!isFolder) write(source);
      return isFolder || onStep(`${name} edits ${source}`);
    }
    if (action === "trash") {
      await computer.trash(source);
      return onStep(`${name} trashes ${source}`);
    }
    const destination =
      action === "case"
        ? below(parentOf(source), otherCase(path.posix.basename(source)))
        : free(action === "rename" ? parentOf(source) : pick(folders));
    // A rule and its folder are spelled alike, or sync asks its user to settle that.
    if (action === "case" && computer.keepsHere(source)) return;
    const isFree = action === "case" || !computer.has(destination);
    if (!isFree || destination === source || `${destination}/`.startsWith(`${source}/`)) return;
    // What sync hasn't seen where it is can't be followed further.
    const isOutside = !hasFaults && !isOlder && !hasRules && random() < 0.15;
    wasMovedOutside ||= isOutside;
    const leavesRule = computer.keepsHere(parentOf(source));
    if (isOutside) computer.moveOutside(source, destination);
    else await computer.move(source, destination);
    if (leavesRule) setFree(computer, destination);
    onStep(`${name} moves ${source} to ${destination}${isOutside ? " with another program" : ""}`);
    return isOutside && sync(at);

    function write(place: string) {
      return writeText(computer, place);
    }
  }

  function useFileManager({ name, computer }: (typeof computers)[number]) {
    const isFree = (place: string) =>
      !contentsOf(computer).some(
        ([other]) => isAtOrBelow(other, place) && computer.keepsHere(other),
      );
    const contents = contentsOf(computer).filter(([place]) => isFree(place));
    const folders = ["", ...contents.filter(([, text]) => text === null).map(pathIn)];
    const [source, text] = pick(contents) ?? [];
    if (source === undefined) return;
    const folder = pick(folders);
    const isBatch = random() < 0.3;
    const isNeighbour = ([place, other]: (typeof contents)[number]) =>
      other !== null && parentOf(place) === parentOf(source);
    const other = pick(contents.filter(isNeighbour))?.[0];
    if (text !== null && other !== undefined && random() < 0.1) {
      computer.exchangeOutside(source, other);
      return onStep(`${name} exchanges ${source} and ${other} in the file manager`);
    }
    const moved = isBatch ? contents.filter(isNeighbour).map(pathIn) : [source];
    const isRenamed = !isBatch && random() < 0.5;
    const newName = text === null ? pick(names) : `${pick(names).toLowerCase()}.txt`;
    const isCopied = random() < 0.2;
    for (const place of moved) {
      const destination = below(folder, isRenamed ? newName : path.posix.basename(place));
      const isInItself = `${destination}/`.startsWith(`${place}/`);
      if (isInItself || computer.has(destination) || computer.keepsHere(destination)) continue;
      wasMovedOutside = true;
      if (isCopied) computer.copyOutside(place, destination);
      if (isCopied) computer.remove(place);
      else computer.moveOutside(place, destination);
      onStep(`${name} ${isCopied ? "copies and removes" : "drags"} ${place} to ${destination}`);
    }
  }

  /** A file goes, both know it, and it comes back with the same words: from a template, perhaps. */
  async function comeBack(writer: (typeof computers)[number]) {
    const place = "template.txt";
    const text = `template of series ${seed}`;
    if (isKept(place)) return;
    const [first, last] = random() < 0.5 ? computers : computers.toReversed();
    if (!first!.computer.has(place)) {
      await putBack(place, () => first!.computer.write(place, text));
      onStep(`${first!.name} writes ${place}`);
      for (const each of [first!, last!]) await sync(each);
    }
    touch(place);
    await last!.computer.trash(place);
    onStep(`${last!.name} trashes ${place}`);
    for (const each of [last!, first!]) await sync(each);
    if (writer.computer.has(place)) return;
    await putBack(place, () => writer.computer.write(place, text));
    onStep(`${writer.name} writes ${place} again`);
    await sync(writer);
  }

  /** What stood there once and stands nowhere any more: an earlier wording, or the same template. */
  async function writeAgain({ name, computer }: (typeof computers)[number]) {
    const texts = textsEverywhere();
    const [text, place] = [...saved].findLast(([text]) => !texts.has(text)) ?? [];
    if (!text || !place || computer.keepsHere(place)) return;
    if (computer.has(place) && !(place in computer.contents())) return;
    await putBack(place, () => computer.write(place, text));
    onStep(`${name} writes “${text}” again, in ${place}`);
  }

  function writeText(computer: Computer, place: string) {
    const text = `text ${saved.size} of series ${seed}`;
    saved.set(text, place);
    if (computer.keepsHere(place)) kept.add(text);
    computer.write(place, text);
    onStep(`“${text}” is in ${place}`);
    return text;
  }

  /** Saves at the worst moment: while sync asks the server, or while a file is moved. */
  function letOthersSave({ name, computer }: (typeof computers)[number]) {
    const save = () => {
      const files = contentsOf(computer).filter(([, text]) => text !== null);
      if (files.length === 0) return;
      const [place] = pick(files);
      touch(place);
      writeText(computer, place);
      onStep(`another program saves ${place} on ${name}`);
    };
    if (random() < 0.5) computer.meanwhile = save;
    else faults.push(server.inject({ kind: "meanwhile", on: pick(routes), run: save }));
  }

  function interrupt({ name, computer }: (typeof computers)[number]) {
    const on = pick(routes);
    const time = pick([0, 20, 100]); // ms
    const run = () => {
      computer.close();
      onStep(`the cycle of ${name} is ended during ${on}`);
      return after(time);
    };
    faults.push(server.inject({ kind: "meanwhile", on, run }));
  }

  function changePairing({ name, computer }: (typeof computers)[number]) {
    if (computer.isPaired) {
      server.pairing.disconnect(computer.deviceId);
      computer.unpair();
    } else computer.pairAgain(server);
    onStep(`${name} is ${computer.isPaired ? "paired again" : "no longer paired"}`);
  }

  /** What is written there isn't looked for in the end: nobody may have seen it. */
  function actInWebApp() {
    const { files } = server;
    const all = files
      .tree(remoteFolder)
      .filter(({ path }) => path !== remoteFolder && !isOwn(path.slice(remoteFolder.length + 1)));
    const isFolder = random() < 0.4;
    const source = pick(all.filter(({ kind }) => (kind === "file") !== isFolder))?.path;
    const folder = pick([remoteFolder, ...all.filter(({ kind }) => kind !== "file").map(pathOf)]);
    const place = `${folder}/${isFolder ? pick(names) : `${pick(names).toLowerCase()}.txt`}`;
    const action = pick(["new", "edit", "move", "remove"] as const);
    const isNew = action === "new" || !source;
    if (!isNew && action !== "move") touch(source.slice(remoteFolder.length + 1));
    if (isNew || action === "move") {
      // Only the user could bring back what is moved out of sync there.
      if (isKept(place.slice(remoteFolder.length + 1))) return;
      if (files.isTaken(place) || `${place}/`.startsWith(`${source}/`)) return;
      if (!isNew) files.move(source, place);
      else if (isFolder) files.makeFolder(place);
      else files.save(place, `web text ${random()}`);
      return onStep(`web app: ${isNew ? "new" : `${source} moves to`} ${place}`);
    }
    if (action === "remove") files.remove(source);
    else if (isFolder) return;
    else files.save(source, `web text ${random()}`);
    onStep(`web app: ${action} ${source}`);
  }

  try {
    // With these, most cycles only add to the log of what sync remembers: so much longer is the rest.
    const deep = `${remoteFolder}/${archive}${`/${"far below ".repeat(19)}folder`.repeat(3)}`;
    for (let number = 0; number < 40; number += 1)
      server.files.save(`${deep}/${number}.txt`, `old text ${number}`);
    for (const { computer } of computers) await computer.sync();
    for (let step = 0; step < actions; step += 1) {
      const at = pick(computers);
      const mayNot = ({ message }: Error) => onStep(`${at.name} may not: ${message}`);
      if (hasOthers && random() < 0.2) letOthersSave(at);
      if (at.other && random() < 0.2) onStep(`${at.name} ${await at.other.act()}`);
      if (hasPairings && random() < 0.1) changePairing(at);
      else if (random() < 0.3) await sync(at);
      else if (random() < 0.35) for (const each of computers) await sync(each);
      else if (random() < 0.45) await comeBack(at).catch(mayNot);
      else if (random() < 0.25) await writeAgain(at);
      else if (random() < 0.15) actInWebApp();
      else if (hasFaults && random() < 0.1) await Promise.all(computers.map(sync));
      else if (hasFileManager && random() < 0.4) useFileManager(at);
      else await act(at).catch(mayNot);
      if (hasInterruptions && random() < 0.4) interrupt(at);
      if (!hasFaults) continue;
      if (random() < 0.15) {
        const fault: Fault = {
          ...pick([
            { kind: "lost before the work" },
            { kind: "lost after the work" },
            { kind: "status", status: 503 },
          ] as const),
          on: pick(routes),
        };
        faults.push(server.inject(fault));
        onStep(`fault: ${fault.kind} on ${fault.on}`);
      }
    }
    for (const fault of faults) fault.lift();
    for (const { computer } of computers) {
      computer.closeTabs();
      computer.meanwhile = undefined;
      if (!computer.isPaired) computer.pairAgain(server);
    }

    isOver = true;
    let agreement = "";
    for (let round = 0; agreement !== "whole"; round += 1) {
      if (round === mostRounds) throw new Error(`Still no agreement: ${agreement}`);
      agreement = "whole";
      for (const computer of computers) {
        const failure = await sync(computer);
        await computer.other?.sync();
        if (failure) agreement = failure;
      }
      if (agreement === "whole") agreement = difference();
    }
    for (const { other } of computers) await other?.check();
    // Earlier versions lose sight of a file that another program moves.
    const texts = computers.map(({ computer }) =>
      wasMovedOutside ? computer.texts() : computer.textsOnScreens(),
    );
    const found = new Set((await Promise.all(texts)).flat());
    for (const text of saved.keys()) if (!found.has(text)) throw new Error(`Lost: ${text}`);
    // Where one computer keeps something, the other one has its files for itself.
    for (const { computer } of computers)
      for (const [place, text] of contentsOf(computer))
        if (text !== null && isKept(place)) kept.add(text);
    for (const { computer } of computers)
      for (const text of untouched) {
        const places = contentsOf(computer).filter(([, other]) => other === text);
        // What sync can't follow stands there twice: what two people move at once where the server renames
        // nothing, and what was moved with another program, or while nothing was paired.
        const isFollowed = !isOlder && !hasPairings && !wasMovedOutside;
        const isDoubled = places.length > 1 && isFollowed;
        if (!kept.has(text) && (isDoubled || places.length === 0))
          throw new Error(
            `“${text}” is at ${places.length} places: ${places.map(pathIn).join(", ")}`,
          );
      }
    for (const { name, computer } of computers) {
      writeText(computer, "last.txt");
      await computer.move("last.txt", `last of ${name}.txt`);
      await computer.trash(`last of ${name}.txt`);
    }
  } finally {
    older?.lift();
    for (const { computer } of computers) computer.close();
    for (const { other } of computers) await other?.close();
    if (server.files.at(remoteFolder)) server.files.remove(remoteFolder);
    rmSync(disk, { recursive: true });
  }

  function difference(): string {
    const all = [
      ...computers.map(({ computer }) => computer.contents()),
      serverContents(server, remoteFolder),
    ];
    const isMeant = ([place, text]: [string, string | null]) =>
      (text !== null || !isOlder) && !isKept(place);
    for (const text of Object.values(all[2]!))
      if (text !== null && kept.has(text)) throw new Error(`On the server: ${text}`);
    const [one, two, onServer] = all.map((contents) =>
      JSON.stringify(Object.entries(contents).filter(isMeant)),
    );
    if (one === two && one === onServer) return "whole";
    return `\n one:    ${one}\n two:    ${two}\n server: ${onServer}`;
  }
}

/** What nobody moves: an archive, and what the application keeps in the workspace. */
function isOwn(place: string): boolean {
  return [archive, path.posix.dirname(organizerFile)].some((folder) => isAtOrBelow(place, folder));
}

function pathOf({ path }: { path: string }): string {
  return path;
}

function pathIn([place]: [string, string | null]): string {
  return place;
}

function below(folder: string, entry: string): string {
  return folder ? `${folder}/${entry}` : entry;
}

function parentOf(relative: string): string {
  return relative.slice(0, Math.max(0, relative.lastIndexOf("/")));
}

/** "Plan" becomes "PLAN" and "plan.txt" becomes "PLAN.txt", and back again. */
function otherCase(name: string): string {
  const [stem = "", ...extension] = name.split(".");
  const upper = stem.toUpperCase();
  const usual = extension.length ? stem.toLowerCase() : stem[0] + stem.slice(1).toLowerCase();
  return [stem === upper ? usual : upper, ...extension].join(".");
}

function serverContents({ files }: TestServer, folder: string): Record<string, string | null> {
  const entries = files
    .tree(folder)
    .filter(({ path }) => path !== folder)
    .map(
      (entry) =>
        [
          entry.path.slice(folder.length + 1),
          entry.kind === "file" ? files.text(entry.path) : null,
        ] as const,
    );
  return Object.fromEntries(entries.sort(([one], [other]) => (one < other ? -1 : 1)));
}
