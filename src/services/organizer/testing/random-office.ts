// Plays a day at two computers at random, which have one account or share only their files: people
// plan, edit, delete and write while the connection comes and goes, the server refuses things,
// computers are killed, and pairings end, also while somebody writes, and are made again.
// Then looks whether whatever somebody typed and nobody deleted is on everybody's screen, whether
// each letter was sent once or says what keeps it, and whether all agree.

import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { setTimeout } from "node:timers/promises";
import type { OrganizerItem } from "../../../core/model/organizer";
import { randomNumbers } from "../../../testing/random-numbers";
import type { Fault, Trouble } from "../../../testing/server/faults";
import type { ServerRequest } from "../../../testing/server/requests";
import type { TestServer } from "../../../testing/server/test-server";
import { Computer } from "../../../workspace/sync/testing/computer";
import { organizerKinds } from "../organizer-cache";
import { OrganizerComputer } from "./organizer-computer";

type OfficeOptions = {
  steps: number;
  /** Without an account: only the files of the two are in sync. */
  sharesFiles?: boolean;
  /** Nothing breaks: no connection, no computer, and no pairing. */
  isQuiet?: boolean;
  /** Told of each thing that happens. */
  onStep?: (step: string) => void;
};

const routes = [
  "POST /api/native/zezavav/zezavav-organizer/:kind",
  "GET /api/native/zezavav/zezavav-organizer/:kind",
  "POST /api/native/zezavav/mail/outbox",
];
const troubles: Trouble[] = [
  { kind: "late answer", by: 100 },
  { kind: "lost before the work" },
  { kind: "lost after the work" },
  { kind: "no JSON" },
  { kind: "status", status: 503 },
  { kind: "status", status: 500, text: "<p>Bad gateway" },
  { kind: "status", status: 422, error: "The server doesn't like this." },
];

const times = { start_time: "2026-05-01T10:00:00Z", end_time: "2026-05-01T11:00:00Z" };

/** Throws with what went wrong. The same seed always begins the same day. */
export async function playOffice(
  server: TestServer,
  seed: number,
  { steps, sharesFiles = false, isQuiet = false, onStep = () => {} }: OfficeOptions,
): Promise<void> {
  const random = randomNumbers(seed);
  const pick = <Item>(items: readonly Item[]): Item => items[Math.floor(random() * items.length)]!;
  const disk = mkdtempSync(path.join(tmpdir(), "tamwick-office-"));
  const people = ["Ada", "Ben"].map((name) => ({
    name,
    computer: new OrganizerComputer(server, path.join(disk, name), { isPaired: !sharesFiles }),
    files: sharesFiles ? new Computer(server, path.join(disk, name)) : undefined,
    /** What he was told is saved: marks that he added to items, and to letters. */
    marks: new Set<string>(),
    letters: new Set<string>(),
  }));
  type Person = (typeof people)[number];
  /** Whoever wrote them. */
  const deleted = new Set<string>();
  const faults: { lift(): void }[] = [];
  let made = 0;

  async function plan(person: Person): Promise<string> {
    const { computer, marks } = person;
    const { store } = computer;
    const mark = `<${++made}>`;
    const kind = pick(organizerKinds);
    const label = kind === "contacts" ? "name" : "title";
    const { account, items } = await store.view(kind);
    const shown = pick(items);
    if (shown && random() < 0.2) {
      await store.save(kind, shown, { remove: true });
      for (const mark of marksOf(shown)) deleted.add(mark);
      return `deletes ${shown[label]}`;
    }
    const isNew = !shown || random() < 0.3;
    const value: Partial<OrganizerItem> = isNew
      ? { [label]: mark, ...(kind === "calendar" && times) }
      : { id: shown.id, [label]: `${shown[label]} ${mark}` };
    const moment = random();
    // With an open form, which is saved at any time during the run or after it.
    const syncing = moment < 0.2 ? sync(person).catch(() => {}) : undefined;
    await Promise.race([syncing, setTimeout(moment * 300)]);
    await loseAccount(computer, async () => {
      await store.save(kind, value, { account, ...(!isNew && { shown }) });
      marks.add(mark);
    });
    await syncing;
    return `writes ${value[label]}`;
  }

  /** Another device plans series. Here they can be deleted as a whole. */
  async function planOrEndSeries({ computer: { store } }: Person): Promise<string> {
    const { items } = await store.view("calendar");
    const shown = pick(items.filter(({ series_id }) => series_id));
    if (!shown) {
      const series_id = `series ${++made}`;
      for (let count = 0; count < 8; count += 1)
        server.organizer.save("calendar", { title: `<${++made}>`, series_id, ...times });
      await Promise.allSettled(people.map(sync));
      return `and everybody get ${series_id}`;
    }
    const preview = await store.previewCalendarDelete({ scope: "series", id: shown.id });
    await store.confirmCalendarDelete(preview.token);
    for (const mark of marksOf(preview.items)) deleted.add(mark);
    return `deletes ${String(shown.series_id)}`;
  }

  async function write(person: Person): Promise<string> {
    const { computer, letters } = person;
    const { store } = computer;
    const mark = `<${++made}>`;
    const to = random() < 0.2 ? "nobody" : "ada@example.com";
    const isOwn = ({ body }: { body: string }) => letters.has(marksOf({ body })[0]!);
    const { account, drafts } = await store.mailView();
    const begun = drafts.filter((draft) => !draft.queued && !draft.error && isOwn(draft));
    const shown = random() < 0.5 && begun.length > 0 ? pick(begun) : undefined;
    const body = `${shown?.body ?? "Hello"} ${mark}`;
    const letter = { account, to, subject: "Lunch", body };
    if (random() < 0.2) await sync(person).catch(() => {}); // while he writes
    const { id = crypto.randomUUID() } = shown ?? {};
    const hasPairedAgain = await loseAccount(computer, async () => {
      await store.draft({ id, ...letter });
      letters.add(mark);
    });
    if (sharesFiles || hasPairedAgain || random() < 0.5) return `writes ${letter.body}`;
    await store.draft({ id, ...letter }, { queue: true });
    return `sends ${letter.body} to ${to}`;
  }

  /** The server does, for a reason of its own, or the person at the computer. */
  async function endPairing({ computer }: Person): Promise<string> {
    if (isQuiet) return "has a pairing";
    if (random() < 0.5) server.pairing.disconnect(computer.deviceId!);
    if (random() < 0.3) await computer.store.sync().catch(() => {}); // which still finds it
    await pairAgain(computer);
    return "pairs again";
  }

  /** Now and then, the pairing ends under what somebody writes. He saves it, and pairs again. */
  async function loseAccount(computer: OrganizerComputer, save: () => Promise<void>) {
    const isLost = !isQuiet && !sharesFiles && random() < 0.1;
    if (isLost) computer.pair(false);
    try {
      await save();
    } finally {
      if (isLost) await pairAgain(computer);
    }
    return isLost;
  }

  async function pairAgain(computer: OrganizerComputer) {
    computer.pair();
    for (const work of await computer.store.unsentWork()) await work.takeOver();
  }

  async function act(person: Person) {
    const always = [plan, plan, plan, plan, write, write, sync, sync, sync];
    const action = pick(sharesFiles ? always : [...always, endPairing, planOrEndSeries]);
    const acting = action(person).catch((error: Error) => `fails: ${error.message}`);
    if (!isQuiet && random() < 0.15) {
      // Killed in the middle of it.
      await setTimeout(random() * 20);
      person.computer.restart();
      onStep(`${person.name} is killed`);
    }
    onStep(`${person.name} ${await acting}`);
  }

  /** No server takes a change or a letter and then refuses it when it is sent again. */
  function isNews({ body }: ServerRequest): boolean {
    const [, id = ""] = /"(?:operation|request)Id":"([^"]*)"/.exec(body.toString()) ?? [];
    const isSent = server.mail.sent.some(({ requestId }) => requestId === id);
    return !isSent && !server.organizer.hasDone(id);
  }

  async function sync({ computer, files }: Person): Promise<string> {
    await files?.sync();
    return `syncs: ${JSON.stringify(await computer.store.sync())}`;
  }

  server.organizer.hasOwnTimes = seed % 3 === 0;
  try {
    for (const name of ["Cem", "Dora", "Eve", "Finn"]) server.organizer.save("contacts", { name });
    // As the window does. What is written before any pairing belongs to this computer alone.
    for (const { computer } of people) await computer.store.sync();
    for (let step = 0; step < steps; step += 1) {
      if (random() < 0.2) await Promise.all(people.map(act));
      else await act(pick(people));
      if (isQuiet || sharesFiles || random() > 0.2) continue;
      const fault: Fault = { ...pick(troubles), on: pick(routes), when: isNews };
      faults.push(server.inject(fault));
      onStep(`fault: ${JSON.stringify(fault)}`);
    }
    for (const fault of faults) fault.lift();
    // Nobody may have agreed to the last pairing before his computer was killed.
    if (!sharesFiles) for (const { computer } of people) await pairAgain(computer);
    await meet();
    await decide();
    await assertKept();
    await assertAgreement();
    await assertSent();
    if (isQuiet && !sharesFiles) await assertSettled();
  } finally {
    for (const { computer } of people) await computer.store.close();
    rmSync(disk, { recursive: true });
  }

  async function meet() {
    const rounds = sharesFiles ? [1, 2, 3, 4] : [1, 2];
    for (const person of rounds.flatMap(() => people))
      onStep(`${person.name} ${await sync(person)}`);
  }

  /** Everybody keeps what the server hasn't. One's answer may be a question to the other. */
  async function decide() {
    for (const { computer } of [...people, ...people]) {
      for (const kind of organizerKinds)
        for (const { operationId, value } of (await computer.store.view(kind)).conflicts) {
          const there = marksOf(server.organizer.items(kind));
          const isThere = marksOf(value).every((mark) => there.includes(mark));
          await computer.store.resolve(operationId, isThere ? "server" : "copy");
        }
      await computer.store.sync();
    }
    await meet();
  }

  /**
   * Each mark is on all screens, unless somebody deleted it. What two have edited without a
   * connection may be there in two versions, but not twice in the same.
   */
  async function assertKept() {
    const typed = people.flatMap(({ marks }) => [...marks]);
    for (const { name, computer } of people) {
      const views = await Promise.all(organizerKinds.map((kind) => computer.store.view(kind)));
      const items = views.flatMap(({ items }) => items);
      const shown = marksOf(items);
      const lost = typed.find((mark) => !shown.includes(mark) && !deleted.has(mark));
      if (lost) throw new Error(`${lost} isn't on the screen of ${name}.`);
      const labels = items.map(({ name, title }) => name ?? title);
      const double = labels.find((label, at) => labels.indexOf(label) !== at);
      if (double)
        throw new Error(`${JSON.stringify(double)} is there twice on the screen of ${name}.`);
    }
  }

  /** Nobody was asked anything: what was deleted is gone, and no item stands beside its later self. */
  async function assertSettled() {
    const [{ computer }] = people as [Person];
    const views = await Promise.all(organizerKinds.map((kind) => computer.store.view(kind)));
    const items = views
      .flatMap(({ items }) => items.map(marksOf))
      .filter(({ length }) => length > 0);
    for (const item of items) {
      const isWithin = (other: string[]) => item.every((mark) => other.includes(mark));
      if (isWithin([...deleted])) throw new Error(`${item.join()} was deleted, and is back.`);
      if (items.some((other) => other !== item && isWithin(other)))
        throw new Error(`${item.join()} stands beside its later self.`);
    }
  }

  /** Whatever somebody wrote in a letter is in a draft, or was sent, and no letter went twice. */
  async function assertSent() {
    const sent = server.mail.sent.map(({ body }) => body);
    const double = sent.find((body, at) => sent.indexOf(body) !== at);
    if (double) throw new Error(`${double} was sent twice.`);
    const views = await Promise.all(people.map(({ computer }) => computer.store.mailView()));
    const drafts = views.flatMap(({ drafts }) => drafts);
    for (const { drafts } of views) {
      const bodies = drafts.map(({ body }) => body);
      const twice = bodies.find((body, at) => bodies.indexOf(body) !== at);
      if (twice) throw new Error(`${twice} is there twice among the drafts.`);
    }
    const waits = drafts.find(({ queued }) => queued);
    if (waits) throw new Error(`${waits.body} still waits.`);
    const known = marksOf([drafts, sent]);
    for (const { name, letters } of people)
      for (const mark of letters)
        if (!known.includes(mark)) throw new Error(`${mark} in a letter of ${name} is lost.`);
  }

  async function assertAgreement() {
    const [first] = people as [Person];
    for (const kind of organizerKinds) {
      const there = sharesFiles
        ? (await first.computer.store.view(kind)).items
        : server.organizer.items(kind);
      for (const { name, computer } of people) {
        const { items, conflicts, pending } = await computer.store.view(kind);
        if (inOrder(items) !== inOrder(there) || conflicts.length || pending)
          throw new Error(`${name} has other ${kind}:\n${inOrder(items)}\n${inOrder(there)}`);
      }
    }
  }
}

function inOrder(items: readonly OrganizerItem[]): string {
  return JSON.stringify([...items].sort((one, other) => (one.id < other.id ? -1 : 1)));
}

function marksOf(item: object = {}): string[] {
  return JSON.stringify(item).match(/<\d+>/g) ?? [];
}
