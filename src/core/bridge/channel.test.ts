import { expect, test, vi } from "vitest";
import type { Messages, PageChannel, Sender } from "../../shell/shell";
import { handleZezavavRequest } from "./main/request-channel";
import { createTamwick } from "./page/create-tamwick";
import { createTamwickVideo } from "./page/create-tamwick-video";

const ownPage = { address: "tamwick://zezavav/index.html" } as Sender;

/** Both ends of the bridge, joined by a channel that carries JSON. */
function bridge(dispatch: (command: string, payload: object) => unknown, sender = ownPage) {
  const travelled = (value: unknown) =>
    value === undefined ? value : JSON.parse(JSON.stringify(value));
  let handler: Parameters<Messages["onRequest"]>[1];
  const firstLook = handleZezavavRequest({
    messages: { onRequest: (_, given) => void (handler = given), onMessage: () => {} },
    isTrusted: (from) => from === ownPage,
    dispatch: async (command, payload) => dispatch(command, payload),
    send: (name, value) => emit(name, travelled(value)),
  });
  const listeners = new Map<string, Set<(value: unknown) => void>>();
  const channel = {
    request: vi.fn(async (_: string, value: unknown) =>
      travelled(await handler(travelled(value), sender)),
    ),
    send: vi.fn(),
    on(name, listener) {
      const all = listeners.get(name) ?? new Set();
      listeners.set(name, all.add(listener));
      return () => void all.delete(listener);
    },
  } satisfies PageChannel;
  const emit = (name: string, value?: unknown) =>
    listeners.get(name)?.forEach((listener) => listener(value));
  return { tamwick: createTamwick(channel), channel, emit, firstLook };
}

test("a command travels with its payload and comes back with its value", async () => {
  const { tamwick } = bridge((command, payload) => ({ command, payload }));
  expect(await tamwick.request("state")).toEqual({ command: "state", payload: {} });
});

test("an unknown command never leaves the page", async () => {
  const { tamwick, channel } = bridge(() => true);
  await expect(tamwick.request("constructor" as "state")).rejects.toThrow(
    "Unsupported zezavav command.",
  );
  expect(channel.request).not.toHaveBeenCalled();
});

test.each([
  [
    "its sentence and code",
    Object.assign(new Error("Changed."), { code: "EXTERNAL_CHANGE" }),
    "Changed.",
  ],
  ["a sentence where it has none", new Error(), "The action could not be completed."],
])("a failure arrives with %s", async (_, failure, message) => {
  const { tamwick } = bridge(() => {
    throw failure;
  });
  const { code } = failure as { code?: string };
  await expect(tamwick.request("state")).rejects.toMatchObject({ message, ...(code && { code }) });
});

test("nobody but the application's page is answered, and nothing but a payload is taken", async () => {
  const stranger = bridge(() => true, { address: "tamwick://zezavav/mail" } as Sender);
  await expect(stranger.tamwick.request("state")).rejects.toThrow("Zezavav command rejected.");
  const { tamwick } = bridge(() => true);
  await expect(tamwick.request("state", null as never)).rejects.toThrow("Invalid zezavav command.");
});

test("a model is sent once, and never mistaken for another", async () => {
  const received: unknown[] = [];
  const { tamwick, channel } = bridge((_, payload) => {
    const { id, model } = payload as { id: string; model: { text: string } };
    received.push(model.text);
    return { id, model };
  });
  const first = { kind: "text", text: "first" } as const;
  const second = { kind: "text", text: "second" } as const;

  await tamwick.request("draft", { id: "a", model: first });
  expect(await tamwick.request("save", { id: "a", model: first })).toEqual({
    id: "a",
    model: first,
  });
  expect(JSON.stringify(channel.request.mock.calls[1])).not.toContain("first");

  // The newer text leaves while the older one is still being saved.
  const [saved] = await Promise.all([
    tamwick.request("save", { id: "a", model: first }),
    tamwick.request("draft", { id: "a", model: second }),
  ]);
  expect(saved?.model).toBe(first);
  expect(received).toEqual(["first", "first", "first", "second"]);
});

test("an open file travels whole once, and then only its changes", async () => {
  const cells = Object.fromEntries(Array.from({ length: 2_000 }, (_, row) => [`A${row}`, { row }]));
  const opened = { kind: "workbook", sheets: [{ name: "One", cells }] } as const;
  const received: unknown[] = [];
  const { tamwick, channel } = bridge((command, { model }: { model?: unknown }) => {
    if (command === "open") return { id: "a", model: opened };
    received.push(model);
    return { id: "a", model: structuredClone(model) };
  });
  const file = (await tamwick.request("open"))!;
  const { sheets } = file.model as unknown as typeof opened;
  const edited = { kind: "workbook", sheets: [{ ...sheets[0], name: "Two" }] } as const;

  const saved = await tamwick.request("save", { id: "a", model: edited });
  expect(received).toEqual([{ kind: "workbook", sheets: [{ name: "Two", cells }] }]);
  expect((received[0] as typeof opened).sheets[0].cells).toBe(cells);
  expect(saved!.model).toBe(edited);
  const [, sent] = channel.request.mock.calls;
  const answer = await channel.request.mock.results[1]!.value;
  expect(JSON.stringify([sent, answer]).length).toBeLessThan(500);
});

test("cells that went ahead are not sent again, and those of a failed opening are forgotten", async () => {
  const cells = { A1: { value: "ahead" } };
  const sheets = [
    { name: "One", cells },
    { name: "Two", cells: { A1: { value: 2 } } },
  ];
  const session = { id: "a", model: { kind: "workbook", sheets } };
  let fails = true;
  const { tamwick, channel, firstLook } = bridge((command) => {
    if (command === "nextShellFile") firstLook.cells(cells);
    if (fails) throw new Error("Damaged.");
    return { kind: "spreadsheets", session };
  });
  await expect(tamwick.request("nextShellFile")).rejects.toThrow("Damaged.");
  fails = false;
  for (const command of ["openWorkspace", "nextShellFile", "state"] as const)
    expect(await tamwick.request(command, {} as never)).toEqual({ kind: "spreadsheets", session });
  const answers = await Promise.all(
    channel.request.mock.results.slice(1).map((each) => each.value),
  );
  expect(answers.map((answer) => JSON.stringify(answer).includes('"ahead"'))).toEqual([
    true,
    false,
    true,
  ]);
});

test("a file that is looked at while it opens has the same model afterwards", async () => {
  const cells = { A1: { value: "ahead" } };
  const session = { id: "a", model: { kind: "workbook", sheets: [{ name: "One", cells }] } };
  const { tamwick, channel, firstLook } = bridge((command) => {
    if (command !== "openWorkspace") return true;
    firstLook.cells(cells);
    firstLook.view({ ...session, isOpening: true } as never);
    return session;
  });
  const looks: unknown[] = [];
  tamwick.onFirstLook((view) => looks.push(view));
  const opened = await tamwick.request("openWorkspace", { path: "" });
  expect(looks).toEqual([{ ...session, isOpening: true }]);
  expect(opened).toEqual(session);
  expect(opened!.model).toBe((looks[0] as typeof session).model);
  expect(JSON.stringify(await channel.request.mock.results[0]!.value)).not.toContain("One");
});

test("what is asked about a file that is still being opened waits for it, or fails with it", async () => {
  const events: string[] = [];
  const session = { id: "a", model: { kind: "workbook", sheets: [] } };
  let isRefused = false;
  const { tamwick, firstLook } = bridge(async (command) => {
    events.push(command);
    if (command !== "openWorkspace") return true;
    firstLook.view(session as never);
    await new Promise(setImmediate);
    events.push(isRefused ? "refused" : "open");
    if (!isRefused) return session;
    firstLook.end("a");
    throw new Error("Damaged.");
  });
  let closed: Promise<unknown> | undefined;
  tamwick.onFirstLook(({ id }) => (closed = tamwick.request("closeDocument", { id })));
  await tamwick.request("openWorkspace", { path: "" });
  expect(await closed).toBe(true);
  isRefused = true;
  const opening = tamwick.request("openWorkspace", { path: "" });
  await expect(opening).rejects.toThrow("Damaged.");
  await expect(closed).rejects.toThrow("This document is no longer open.");
  expect(events).toEqual(["openWorkspace", "open", "closeDocument", "openWorkspace", "refused"]);
});

test("a main process that has forgotten a model is sent it again", async () => {
  const { tamwick } = bridge((_, { model }: { model?: unknown }) => ({ model }));
  const model = { kind: "text", text: "kept" } as const;
  await tamwick.request("draft", { id: "a", model });
  await tamwick.request("closeDocument", { id: "a" });
  expect(await tamwick.request("save", { id: "a", model })).toEqual({ model });
});

test("the page's latest edits are handed over before the window closes", async () => {
  const { tamwick, channel, emit } = bridge(() => true);
  const failures: Error[] = [];
  const unsubscribe = tamwick.onFlush(() => {
    if (failures.length) throw failures[0];
  });
  emit("zezavav:flush", "one");
  const lastSent = () => channel.send.mock.lastCall;
  await expect.poll(lastSent).toEqual(["zezavav:flushed", { id: "one", ok: true }]);

  failures.push(new Error(""));
  emit("zezavav:flush", "two");
  const error = "Finish or cancel the current edit before closing.";
  await expect.poll(lastSent).toEqual(["zezavav:flushed", { id: "two", ok: false, error }]);

  unsubscribe();
  emit("zezavav:flush", "three");
  expect(channel.send).toHaveBeenCalledTimes(2);
});

test("the video window reaches its four controls and nothing else", async () => {
  const request = vi.fn(async () => ({ ok: false, error: "Video control rejected." }));
  const video = createTamwickVideo({ request, send: () => {}, on: () => () => {} });
  await expect(video.request("save" as "state")).rejects.toThrow("Unsupported video control.");
  expect(request).not.toHaveBeenCalled();
  await expect(video.request("pin", { enabled: true })).rejects.toThrow("Video control rejected.");
});

test("of a long list only what is new travels, and what stayed is the same object", async () => {
  const rows = Array.from("abcdef", (id) => ({ id }));
  let items = rows;
  const { tamwick, channel } = bridge(() => ({ items, status: "Up to date." }));
  const view = () => tamwick.request("organizerView", { kind: "tasks" });
  const sent = async () => {
    const reply = (await channel.request.mock.results.at(-1)!.value) as { value: typeof first };
    return reply.value.items;
  };
  const first = await view();
  expect((await view()).items).toBe(first.items);
  expect(await sent()).toEqual([]);

  items = [{ id: "new" }, ...rows.slice(0, 2), ...rows.slice(3)];
  const [next, late] = await Promise.all([view(), view()]);
  expect([next.items, late.items]).toEqual([items, items]);
  items = [...items.slice(4), { id: "other" }, ...items.slice(0, 3)];
  const last = await view();
  expect(await sent()).toEqual([{ id: "other" }]);
  expect(last).toEqual({ items, status: "Up to date." });
  expect(last.items[0]).toBe(late.items[4]);
  items = [];
  expect((await view()).items).toEqual([]);
});
