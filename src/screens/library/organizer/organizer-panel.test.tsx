// @vitest-environment jsdom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import type {
  FormInWork,
  OrganizerItem,
  OrganizerKind,
  OrganizerView,
} from "../../../core/model/organizer";
import { addDialog, type OpenDialog } from "../../editors/dialogs/open-dialogs";
import type { Flush } from "../../editors/editor-props";
import { alertText, button, dialog, fieldValue, fill } from "../../testing/dialog-controls";
import { fakeTamwick } from "../../testing/fake-tamwick";
import { OrganizerPanel } from "./organizer-panel";

Element.prototype.scrollIntoView ??= () => {};
vi.stubGlobal(
  "IntersectionObserver",
  class {
    observe() {}
    disconnect() {}
  },
);

afterEach(() => vi.unstubAllEnvs());

async function panel(
  kind: OrganizerKind,
  items: OrganizerItem[],
  more: Partial<OrganizerView> = {},
  kept: FormInWork | null = null,
) {
  const view: OrganizerView = {
    items,
    conflicts: [],
    pending: 0,
    updated: 1,
    status: "",
    account: "ada",
    local: false,
    ...more,
  };
  const tamwick = fakeTamwick({
    organizerView: () => view,
    organizerSave: ({ value }) => ({ id: "new", ...value }),
    organizerKeptForm: () => kept,
    organizerKeepForm: () => {},
    organizerSync: () => ({ synced: true }),
    organizerResolve: () => true,
    deleteProviderTask: () => {},
  });
  Object.assign(window, { tamwick });
  const place = document.body.appendChild(document.createElement("div"));
  const root = createRoot(place);
  let flush: Flush | null = null;
  const registerFlush = (given: Flush | null) => void (flush = given);
  const screen = <OrganizerPanel {...{ kind, registerFlush }} report={() => {}} />;
  await act(async () => root.render(screen));
  const close = async () => {
    await act(async () => root.unmount());
    place.remove();
  };
  onTestFinished(close);
  return {
    tamwick,
    close,
    /** As when the window is about to close. */
    flush: () => flush!(),
    text: () => place.textContent,
    titles: () => [...place.querySelectorAll(".open-item strong")].map((each) => each.textContent),
    sent: (command: string) =>
      tamwick.requests.filter((each) => each.command === command).map(({ payload }) => payload),
  };
}

const press = (name: string) => act(async () => button(name).click());

/** In the calendar, the days of all that is found don't matter. */
async function search(text: string) {
  const field = document.querySelector<HTMLInputElement>('[type="search"]')!;
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")!.set!.call(field, text);
  await act(async () => field.dispatchEvent(new Event("input", { bubbles: true })));
}

const open = (title: string) =>
  act(async () => {
    const rows = [...document.querySelectorAll<HTMLElement>(".open-item")];
    rows.find((row) => row.querySelector("strong")!.textContent === title)!.click();
  });

const lake = {
  id: "lake",
  title: "At the lake",
  all_day: true,
  start_time: "2026-05-01",
  end_time: "2026-05-03T00:00:00Z",
  updated_at: "2026-01-01T00:00:00.000Z",
};
const call = {
  id: "call",
  title: "Call",
  all_day: false,
  start_time: "2026-05-01T12:00:30.123Z",
  end_time: "2026-05-01T13:00:00Z",
};

test.each<[string, OrganizerItem, Record<string, string | boolean>, object | undefined]>([
  ["nothing", lake, {}, undefined],
  ["a text", call, { Description: "By phone" }, { description: "By phone" }],
  ["a day", lake, { End: "2026-05-04" }, { end_time: "2026-05-04T00:00:00.000Z" }],
  [
    "a year of two digits",
    lake,
    { Start: "0026-04-30" },
    { start_time: `${new Date().getFullYear().toString().slice(0, 2)}26-04-30T00:00:00.000Z` },
  ],
  ["a time", call, { End: "2026-05-01T16:30" }, { end_time: "2026-05-01T20:30:00.000Z" }],
  [
    "hours into days",
    call,
    { "All-day event": true },
    {
      all_day: true,
      start_time: "2026-05-01T00:00:00.000Z",
      end_time: "2026-05-01T00:00:00.000Z",
    },
  ],
  [
    "days into hours",
    lake,
    { "All-day event": false },
    {
      all_day: false,
      start_time: "2026-05-01T04:00:00.000Z",
      end_time: "2026-05-03T04:00:00.000Z",
    },
  ],
])("a form in which somebody changes %s sends nothing else", async (_, item, changes, sent) => {
  vi.stubEnv("TZ", "America/New_York");
  const { sent: sentTo } = await panel("calendar", [item]);
  await search(item.title as string);
  await open(item.title as string);
  await fill(changes);
  await press("Save");
  expect(dialog()).toBeNull();
  const expected = {
    account: "ada",
    kind: "calendar",
    value: { id: item.id, ...sent },
    shown: item,
  };
  expect(sentTo("organizerSave")).toEqual(sent ? [expected] : []);
});

test("a new task has all its fields, and stays in its form when it can't be saved", async () => {
  const { tamwick, sent } = await panel("tasks", []);
  tamwick.answer({
    organizerSave: () => {
      throw new Error("Organizer limit reached.");
    },
  });
  await press("New task");
  await fill({ Title: "Sweep", Status: "in_progress" });
  await press("Save");
  expect([alertText(), fieldValue("Title")]).toEqual(["Organizer limit reached.", "Sweep"]);
  await press("Cancel");
  await press("Discard");
  expect(sent("organizerSave")).toMatchObject([
    {
      value: {
        title: "Sweep",
        description: "",
        status: "in_progress",
        priority: "medium",
        due_date: null,
      },
    },
  ]);
});

test("the words of a slow save stay until it is known that they are safe", async () => {
  const { tamwick } = await panel("contacts", []);
  let refuse!: () => void;
  tamwick.answer({
    organizerSave: () =>
      new Promise((_, reject) => (refuse = () => reject(new Error("The disk is full.")))),
  });
  await press("New contact");
  await fill({ Name: "Ada" });
  await press("Save");
  await act(async () => window.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape" })));
  await act(async () => refuse());
  expect([alertText(), fieldValue("Name")]).toEqual(["The disk is full.", "Ada"]);
  await press("Cancel");
  await press("Discard");
});

test("what is being written outlives the panel, which goes with its connection", async () => {
  const first = await panel("contacts", []);
  await press("New contact");
  await act(async () => dialog()!.querySelector("textarea")!.focus());
  await fill({ Notes: "Met at the" });
  await first.close();
  expect(dialog()).toBeNull();
  await expect(first.flush()).rejects.toThrow("The contact that you are writing isn’t saved");
  await panel("contacts", []);
  const notes = document.activeElement as HTMLTextAreaElement;
  expect([notes.value, notes.selectionStart]).toEqual(["Met at the", 10]);
  await press("Cancel");
  await press("Discard");
  await first.flush();
  const last = await panel("contacts", []);
  expect(dialog()).toBeNull();
  await last.close();
});

test("a half-written task and a half-written contact wait side by side", async () => {
  const forms = { tasks: { Title: "Sweep" }, contacts: { Name: "Ada" } } as const;
  for (const [kind, one] of [
    ["tasks", "task"],
    ["contacts", "contact"],
  ] as const) {
    const { close } = await panel(kind, []);
    await press(`New ${one}`);
    await fill(forms[kind]);
    await close();
  }
  for (const kind of ["tasks", "contacts"] as const) {
    const { close } = await panel(kind, []);
    const [[name, text]] = Object.entries(forms[kind]) as [[string, string]];
    expect(fieldValue(name)).toBe(text);
    await press("Cancel");
    await press("Discard");
    await close();
  }
});

test("a form opens again with which the application ended, until it is saved", async () => {
  const shown = { id: "a", name: "Ada", email: "", notes: "Sings" };
  const item = { ...shown, notes: "Sings in the" };
  const kept = { kind: "contacts", shown, item, times: {}, place: 0, account: "a" } as const;
  const { flush, sent, tamwick } = await panel("contacts", [shown], {}, kept);
  expect([dialog()!.ariaLabel, fieldValue("Notes")]).toEqual(["Edit contact", "Sings in the"]);
  await fill({ Notes: "Sings in the choir" });
  await expect(flush()).rejects.toThrow("isn’t saved yet");
  // On a slow computer, a pause in typing has kept it before.
  expect(sent("organizerKeepForm").at(-1)).toMatchObject({
    kind: "contacts",
    form: { shown, item: { notes: "Sings in the choir" } },
  });
  tamwick.answer({ organizerView: () => new Promise(() => {}) }); // the list takes its time
  await press("Save");
  await flush();
  const value = { id: "a", notes: "Sings in the choir" };
  expect(sent("organizerSave")).toEqual([{ kind: "contacts", value, shown, account: "a" }]);
  expect(sent("organizerKeepForm").at(-1)).toEqual({
    kind: "contacts",
    account: "a",
    form: null,
  });
});

test("a form of an earlier pairing opens when the dialog closes in which it was taken over", async () => {
  const connection = document.body.appendChild(document.createElement("div"));
  const closeDialog = addDialog(connection, { current: {} as OpenDialog });
  const { tamwick } = await panel("contacts", []);
  const item = { id: "", name: "Ada" };
  const kept = {
    kind: "contacts",
    shown: item,
    item,
    times: {},
    place: 0,
    account: "ada",
  } as const;
  tamwick.answer({ organizerKeptForm: () => kept });
  closeDialog();
  await vi.waitFor(async () => {
    await act(async () => {});
    expect(dialog()).not.toBeNull();
  });
  expect(fieldValue("Name")).toBe("Ada");
  await press("Cancel");
});

test("after a journey, a kept form changes no time that nobody touched", async () => {
  const first = await panel("calendar", []);
  vi.stubEnv("TZ", "Europe/Berlin");
  await press("New event");
  await fill({ Title: "Call", Start: "2026-05-01T14:00" });
  await expect(first.flush()).rejects.toThrow("isn’t saved yet");
  const { form } = first.sent("organizerKeepForm").at(-1) as { form: FormInWork };
  await press("Cancel");
  await press("Discard");
  await first.close();

  vi.stubEnv("TZ", "America/New_York");
  const kept = { ...form, shown: call, item: { ...call, title: "Call Ada" }, times: {} };
  expect(form.times).toEqual({ start_time: "2026-05-01T14:00" });
  const { sent } = await panel("calendar", [call], {}, kept);
  expect(fieldValue("Start")).toBe("2026-05-01T08:00");
  await press("Save");
  const value = { id: "call", title: "Call Ada" };
  expect(sent("organizerSave")).toEqual([{ kind: "calendar", value, shown: call, account: "ada" }]);
});

test("a journey into a country without summer time moves no whole day", async () => {
  vi.stubEnv("TZ", "Europe/Berlin");
  const { text } = await panel("calendar", [lake]);
  await search("lake");
  vi.stubEnv("TZ", "Africa/Lagos");
  await search("the lake");
  expect(text()).toContain("May 1, 2026 · All day");
});

test("a task of a connected account can only be read, and deleted there, too", async () => {
  const stamps = { id: "s", title: "Stamps", listName: "Errands", external: true, readOnly: true };
  const { text, sent } = await panel("tasks", [
    { ...stamps, status: "in_progress", priority: "low", due_date: null },
  ]);
  expect(text()).toContain("Errands / in progress · low");
  await open("Stamps");
  expect(dialog()!.ariaLabel).toBe("View task");
  expect(() => button("Save")).toThrow();
  await press("Cancel");
  await press("Delete Stamps");
  expect(dialog()!.textContent).toContain("and its connected account");
  await press("Delete");
  expect(sent("deleteProviderTask")).toEqual([{ id: "s" }]);
});

const leaving: Record<string, () => Promise<void>> = {
  async "a deletion"() {
    button("Delete Mia").focus();
    await press("Delete Mia");
    await press("Delete");
  },
  async "an edit that takes it elsewhere"() {
    document.querySelectorAll<HTMLElement>(".open-item")[1]!.focus();
    await open("Mia");
    await fill({ Name: "Zoe" });
    await press("Save");
  },
};

test.each(Object.entries(leaving))("after %s the next item has the keyboard", async (_, leave) => {
  const [ada, mia, tom] = ["Ada", "Mia", "Tom"].map((name) => ({ id: name, name }));
  const { tamwick } = await panel("contacts", [ada!, mia!, tom!]);
  const view = await tamwick.request("organizerView", { kind: "contacts" });
  let answer = (_: OrganizerView) => {};
  const later = new Promise<OrganizerView>((done) => (answer = done));
  tamwick.answer({ organizerView: () => later });
  await leave();
  await act(async () => answer({ ...view, items: [ada!, tom!] }));
  expect(document.activeElement!.closest(".item-row")?.textContent).toContain("Tom");
});

test("the search finds what people see in any field, but not the fields' names", async () => {
  const { titles } = await panel("contacts", [
    { id: "7a11", name: "Tom", email: "tom@harbour.example", notes: "" },
    { id: "b", name: "Ada", email: "", notes: "Sings\nin the choir" },
  ]);
  expect(titles()).toEqual(["Ada", "Tom"]);
  await search("HARBOUR");
  expect(titles()).toEqual(["Tom"]);
  await search("choir ");
  expect(titles()).toEqual(["Ada"]);
  await search("mail");
  expect(titles()).toEqual([]);
  await search("7a");
  expect(titles()).toEqual([]);
});

test("the user decides about what another device has changed, and the server hears of it at once", async () => {
  const value = { id: "a", name: "Ada" };
  const error = "This item was changed.";
  const conflict = { operationId: "o", kind: "contacts", id: "a", action: "save", value } as const;
  const { text, sent } = await panel("contacts", [value], { conflicts: [{ ...conflict, error }] });
  expect(text()).toContain("Changed on another device: Ada");
  await press("Keep a separate copy");
  await press("Use server version");
  expect(sent("organizerResolve")).toEqual([
    { operationId: "o", choice: "copy" },
    { operationId: "o", choice: "server" },
  ]);
  expect(sent("organizerSync")).toHaveLength(2);
});

test("exactly what was previewed is deleted, and a failure leads back to the choices", async () => {
  const { tamwick, sent } = await panel("calendar", []);
  tamwick.answer({
    calendarDeletePreview: () => ({
      ...{ token: "t", appointments: 0, tasks: 1 },
      items: [{ id: "a", title: "Buy milk", time: new Date(2026, 4, 1).getTime() }],
    }),
    calendarDeleteConfirm: () => {
      throw new Error("The calendar changed. Preview the deletion again.");
    },
  });
  await press("Clean up past items");
  await fill({ "Past appointments": false });
  expect(button("Preview deletion").disabled).toBe(true);
  await fill({ "Past-due tasks, including unfinished tasks": true });
  await press("Preview deletion");
  expect(sent("calendarDeletePreview")).toEqual([
    { options: { scope: "cleanup", appointments: false, tasks: true } },
  ]);
  expect(dialog()!.textContent).toContain("Buy milk · May 1, 2026");
  await press("Delete 1 item");
  expect(alertText()).toBe("The calendar changed. Preview the deletion again.");
  tamwick.answer({ calendarDeleteConfirm: () => 1 });
  await press("Preview deletion");
  await press("Delete 1 item");
  expect(dialog()).toBeNull();
});

test.each<[Partial<OrganizerView>, string]>([
  [{ local: true, status: "Up to date." }, "Saved locally"],
  [{ pending: 2, status: "Up to date." }, "2 changes saved offline, waiting to sync."],
  [{ status: "Waiting for your home network." }, "Waiting for your home network."],
  [{}, "Protected offline cache."],
])("%j reads “%s”", async (view, words) => {
  const { text } = await panel("contacts", [], view);
  expect(text()).toContain(words);
  expect(button("Sync now").disabled).toBe(!!view.local);
});
