// Two colleagues share their folders. One moves and renames them, and goes on with one of the files.
// The other works in all the rest. So it is known exactly what both must have in the end,
// whatever has ended a cycle in between.

import { AsyncLocalStorage } from "node:async_hooks";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { atEachStep, systemError } from "../../../core/files/testing/file-faults";
import { randomNumbers } from "../../../testing/random-numbers";
import type { TestServer } from "../../../testing/server/test-server";
import { isAtOrBelow } from "../../sync-rules";
import { parentOf, rebased } from "../folders/folder-context";
import { Computer } from "./computer";

type SharedWork = {
  days: number;
  /** Told of each thing that happens. */
  onStep?: (step: string) => void;
};

const names = ["Plan", "PLAN", "Letters", "Budget"];
/** Of the disk, in the cycle in which the application ends. */
const mostSteps = 400;
/** So many cycles each computer may need after that. */
const mostRounds = 5;

/** Throws with what went wrong. The same seed always plays the same days. */
export async function playSharedWork(
  server: TestServer,
  seed: number,
  { days, onStep = () => {} }: SharedWork,
): Promise<void> {
  const remoteFolder = `Shared ${seed}`;
  const disk = mkdtempSync(path.join(tmpdir(), "tamwick-shared-"));
  const computers = ["one", "two"].map(
    (name) => new Computer(server, path.join(disk, name), { remoteFolder }),
  ) as [Computer, Computer];
  const nameOf = (computer: Computer) => (computer === computers[0] ? "one" : "two");
  const atWork = new AsyncLocalStorage<Computer>();
  const random = randomNumbers(seed);
  const pick = <Item>(items: readonly Item[]): Item => items[Math.floor(random() * items.length)]!;
  let made = 0;
  const newName = () => `file ${(made += 1)}.txt`;
  const newText = () => `text ${(made += 1)}`;

  /** Gives where everything is that was there before. */
  async function moveAbout(computer: Computer, own: string): Promise<Map<string, string>> {
    const places = new Map(Object.keys(computer.contents()).map((place) => [place, place]));
    // What sync hasn't seen where it is can't be followed further: it is one program or the other.
    const isOutside = random() < 0.5;
    const move = async (source: string, destination: string) => {
      if (isOutside && source !== places.get(own)) computer.moveOutside(source, destination);
      else await computer.move(source, destination);
      for (const [place, now] of places)
        if (isAtOrBelow(now, source)) places.set(place, rebased(now, source, destination));
      onStep(`${nameOf(computer)} moves ${source} to ${destination}`);
    };
    const goOnWithOwn = async () => {
      const place = places.get(own)!;
      computer.save(place, newText());
      await move(place, `${pick(foldersOf(computer))}/${newName()}`);
    };
    await goOnWithOwn();
    // What goes elsewhere twice comes back to who has trashed it meanwhile. So does what
    // is taken out of a folder that then moves, too: the server may hear of the folder first.
    const moved: string[] = [];
    for (let left = pick([1, 2, 3]); left > 0; left -= 1) {
      const [source, other] = [pick(foldersOf(computer)), pick(foldersOf(computer))];
      const destination = pick([pick(names), `${other}/${pick(names)}`]);
      const isMoved = moved.some(
        (place) => isAtOrBelow(place, source) || isAtOrBelow(source, place),
      );
      if (isMoved || computer.has(destination) || isAtOrBelow(destination, source)) continue;
      await move(source, destination);
      moved.push(source, destination);
    }
    return places;
  }

  async function work(computer: Computer, others: string): Promise<void> {
    for (let left = pick([1, 2, 3, 4]); left > 0; left -= 1) {
      const files = filesOf(computer).filter((place) => place !== others);
      const file = pick(files);
      const action = pick(["edits", "replaces", "writes beside", "renames", "trashes"] as const);
      if (action === "trashes" && files.length < 4) continue;
      const beside = `${parentOf(file)}/${newName()}`;
      if (action === "edits") computer.save(file, newText());
      else if (action === "renames") await computer.move(file, beside);
      else if (action === "trashes") await computer.trash(file);
      else if (action === "replaces") {
        await computer.trash(file);
        computer.write(file, newText());
      } else computer.write(beside, newText());
      onStep(`${nameOf(computer)} ${action} ${file}`);
    }
  }

  /** The application may end at any step, the server refuse something or its answer get lost. */
  async function syncWithTrouble(computer: Computer): Promise<void> {
    const skip = Math.floor(random() * 12);
    const fault = pick([
      undefined,
      { kind: "lost after the work", skip },
      { kind: "status", status: 409, on: "DELETE /api/native/files/:id" },
    ] as const);
    const last = fault ? Infinity : random() ** 2 * mostSteps;
    const trouble = fault && server.inject(fault);
    let step = 0;
    const end = () => {
      if (atWork.getStore() === computer && (step += 1) > last) throw systemError("EIO");
    };
    const message = await atEachStep(end, () => atWork.run(computer, () => computer.sync())).then(
      () => "",
      (error: Error) => error.message,
    );
    trouble?.lift();
    onStep(`${nameOf(computer)} syncs with ${fault?.kind ?? "an end"}: ${message}`);
    await computer.restart();
  }

  async function agreeOn(expected: string): Promise<void> {
    for (let round = 0; round < mostRounds; round += 1) {
      const issues: unknown[] = [];
      for (const computer of computers)
        await computer.sync().then(
          (result) => issues.push(...result.issues),
          (error) => issues.push(error),
        );
      const isRight = computers.every(
        (computer) => JSON.stringify(computer.contents()) === expected,
      );
      if (isRight && issues.length === 0) return;
    }
    const found = computers.map((computer) => JSON.stringify(computer.contents()));
    throw new Error(`Shared work:\n wanted: ${expected}\n one:    ${found.join("\n two:    ")}`);
  }

  try {
    for (const folder of ["Plan", "Letters", "Letters/Plan", "Budget"])
      for (const name of ["same.txt", newName()])
        computers[0].write(`${folder}/${name}`, newText());
    computers[0].makeFolder("Empty");
    for (const computer of computers) await computer.sync();
    for (let day = 0; day < days; day += 1) {
      const [mover, writer] = random() < 0.5 ? computers : computers.toReversed();
      const own = pick(filesOf(mover!));
      const places = await moveAbout(mover!, own);
      await work(writer!, own);
      const expected = Object.entries(writer!.contents()).map(([place, text]) => [
        places.get(place) ?? `${places.get(parentOf(place))}/${path.posix.basename(place)}`,
        place === own ? mover!.read(places.get(own)!) : text,
      ]);
      for (const computer of random() < 0.5 ? computers : computers.toReversed())
        await syncWithTrouble(computer);
      await agreeOn(JSON.stringify(Object.fromEntries(expected.sort(byPlace))));
    }
  } finally {
    for (const computer of computers) computer.close();
    if (server.files.at(remoteFolder)) server.files.remove(remoteFolder);
    rmSync(disk, { recursive: true });
  }
}

function foldersOf(computer: Computer): string[] {
  return Object.entries(computer.contents()).flatMap(([place, text]) =>
    text === null ? place : [],
  );
}

function filesOf(computer: Computer): string[] {
  return Object.entries(computer.contents()).flatMap(([place, text]) =>
    text === null ? [] : place,
  );
}

function byPlace([one]: readonly unknown[], [other]: readonly unknown[]): number {
  return String(one) < String(other) ? -1 : 1;
}
