import { EventEmitter, once } from "node:events";
import { expect, onTestFinished, test } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { serverForTest } from "../../testing/server/server-for-test";
import { Computer } from "./testing/computer";

type Way = { done: string; act: (one: Computer) => unknown; after: Record<string, string> };

const ways: Way[] = [
  {
    done: "renamed and changed",
    async act(one) {
      await one.move("a.txt", "b.txt");
      one.write("b.txt", "newer");
    },
    after: { "b.txt": "newer" },
  },
  {
    done: "renamed by another program",
    act: (one) => one.moveOutside("a.txt", "b.txt"),
    after: { "b.txt": "sent" },
  },
  { done: "trashed", act: (one) => one.trash("a.txt"), after: {} },
];
const uploads = [
  { which: "new", kind: "lost after the work" },
  { which: "changed", kind: "lost after the work" },
  { which: "new", kind: "lost before the work" },
] as const;

test.each(uploads.flatMap((upload) => ways.map((way) => ({ ...upload, ...way }))))(
  "a $which file whose upload was $kind is $done, and the server follows",
  async ({ which, kind, act, after }) => {
    const server = await serverForTest();
    const one = new Computer(server, scratchFolder());
    const two = new Computer(server, scratchFolder());
    onTestFinished(() => [one, two].forEach((computer) => computer.close()));
    if (which === "changed") one.write("a.txt", "first");
    for (const computer of [one, two]) await computer.sync();
    one.write("a.txt", "sent");
    server.inject({ kind, on: "POST /api/native/uploads/:id/complete" });
    await expect(one.sync()).rejects.toThrow();
    await act(one);
    for (const computer of [one, two, one]) expect((await computer.sync()).issues).toEqual([]);
    for (const computer of [one, two]) expect(computer.contents()).toEqual(after);
  },
);

test.each<Way>([
  {
    done: "renamed",
    act: (one) => one.move("a.txt", "b.txt"),
    after: { "b.txt": "sent", "other.txt": "other" },
  },
  {
    done: "saved once more, and another file is trashed",
    async act(one) {
      one.write("a.txt", "newer");
      await one.trash("other.txt");
    },
    after: { "a.txt": "newer" },
  },
  {
    done: "left as it is, and another file is trashed",
    act: (one) => one.trash("other.txt"),
    after: { "a.txt": "sent" },
  },
])("a file is $done while the server completes its upload", async ({ act, after }) => {
  const server = await serverForTest();
  const one = new Computer(server, scratchFolder());
  onTestFinished(() => one.close());
  one.write("other.txt", "other");
  await one.sync();
  one.write("a.txt", "sent");
  const steps = new EventEmitter();
  const completing = once(steps, "completing");
  server.inject({
    kind: "meanwhile",
    on: "POST /api/native/uploads/:id/complete",
    run() {
      steps.emit("completing");
      return once(steps, "listed");
    },
  });
  const ended = expect(one.sync()).rejects.toThrow();
  await completing;
  await act(one);
  await ended;
  server.inject({
    kind: "meanwhile",
    on: "GET /api/native/folders",
    run: () => steps.emit("listed"),
  });
  for (let round = 0; round < 3; round += 1) expect((await one.sync()).issues).toEqual([]);
  expect(one.contents()).toEqual(after);
  expect(server.files.files()).toHaveLength(Object.keys(after).length);
});

test("what somebody brings back on the server stays, though the answer to its removal was lost", async () => {
  const server = await serverForTest();
  const one = new Computer(server, scratchFolder());
  onTestFinished(() => one.close());
  one.write("a.txt", "text");
  await one.sync();
  const place = "Tamwick Zezavav/a.txt";
  const { id } = server.files.at(place)!;
  await one.trash("a.txt");
  server.inject({ kind: "lost after the work", on: "DELETE /api/native/files/:id" });
  await expect(one.sync()).rejects.toThrow();
  for (const text of ["", "text"]) server.files.save(place, text, { id }); // its next revision
  for (let cycle = 0; cycle < 2; cycle += 1) await one.sync();
  expect(one.contents()).toEqual({ "a.txt": "text" });
  expect(server.files.text(place)).toBe("text");
});

test("a new file is moved on the server before its own computer knows that it has arrived", async () => {
  const server = await serverForTest();
  const computer = new Computer(server, scratchFolder());
  onTestFinished(() => computer.close());
  computer.write("a.txt", "sent");
  server.inject({ kind: "lost after the work", on: "POST /api/native/uploads/:id/complete" });
  await expect(computer.sync()).rejects.toThrow();
  server.files.move("Tamwick Zezavav/a.txt", "Tamwick Zezavav/b.txt");
  expect((await computer.sync()).issues).toEqual([]);
  expect(computer.contents()).toEqual({ "b.txt": "sent" });
  expect(server.files.files()).toHaveLength(1);
});

test("what was renamed and edited stays where it is when the server can’t keep it", async () => {
  const server = await serverForTest();
  const computer = new Computer(server, scratchFolder());
  onTestFinished(() => computer.close());
  computer.write("a.txt", "first");
  await computer.sync();
  await computer.move("a.txt", "b.txt");
  computer.write("b.txt", "newest words");
  server.inject({ kind: "status", status: 404, on: "PATCH /api/native/files/:id/path" });
  const on = "POST /api/native/uploads/:id/complete";
  server.inject({ kind: "status", status: 413, error: "Too large.", on, times: 9 });
  for (let cycle = 0; cycle < 2; cycle += 1)
    expect((await computer.sync()).issues).toEqual([{ path: "b.txt", error: "Too large." }]);
  expect(computer.contents()).toEqual({ "a.txt": "first", "b.txt": "newest words" });
});

test.each([0, 1, 2])("files change names, also where answer %i to that is lost", async (skip) => {
  const server = await serverForTest();
  const computer = new Computer(server, scratchFolder());
  onTestFinished(() => computer.close());
  for (const name of ["a.txt", "b.txt"]) computer.write(name, name);
  await computer.sync();
  await computer.move("a.txt", "aside.txt");
  await computer.move("b.txt", "a.txt");
  await computer.move("aside.txt", "b.txt");
  server.inject({ kind: "lost after the work", skip, on: "PATCH /api/native/files/:id/path" });
  await expect(computer.sync()).rejects.toThrow();
  for (let cycle = 0; cycle < 2; cycle += 1) expect((await computer.sync()).issues).toEqual([]);
  expect(computer.contents()).toEqual({ "a.txt": "b.txt", "b.txt": "a.txt" });
  expect(server.files.files()).toHaveLength(2);
});
