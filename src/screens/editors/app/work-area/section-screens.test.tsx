// @vitest-environment jsdom
import { act, useEffect } from "react";
import { createRoot } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { QueueRow } from "../../../../core/model/media";
import type { DocumentView } from "../../../../core/model/document-session";
import { alertText, button, dialog } from "../../../testing/dialog-controls";
import { fakeTamwick, type FakeTamwick } from "../../../testing/fake-tamwick";
import { AppRoot } from "../app-root";
import { AppWindow } from "../app-window";
import { quietStart } from "../on-demand";
import type { Section } from "../sections";
import { hostedScreens, type FilesLocation, type HostedScreens } from "./hosted-screens";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
Element.prototype.scrollIntoView ??= () => {};

let tamwick: FakeTamwick;
let app: AppWindow;
let seen: string[];
let close: () => void;
let locations: FilesLocation[];

/** Notes when it comes and goes. */
function useLife(name: string) {
  useEffect(() => {
    seen.push(`${name} comes`);
    return () => void seen.push(`${name} goes`);
  }, [name]);
}

const screens: HostedScreens = {
  ...hostedScreens,
  MailPanel({ registerFlush, connectionGeneration }) {
    useLife("mail");
    useEffect(() => void seen.push(`account ${connectionGeneration}`), [connectionGeneration]);
    useEffect(() => registerFlush(async () => void seen.push("letter kept")), [registerFlush]);
    return <p>A half-written letter</p>;
  },
  MediaPlayer({ kind, shellSelection }) {
    useLife(kind);
    return <p>{shellSelection?.kind === kind && `Plays ${shellSelection.id}`}</p>;
  },
  FilesPanel({ initialLocation, onLocationChange }) {
    useEffect(() => {
      locations.push(initialLocation);
      onLocationChange({ folder: "Letters", cursor: null, history: [] });
    }, []);
    return null;
  },
  LibraryBrowser: () => null,
};

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] });
  [tamwick, seen, locations] = [fakeTamwick(), [], []];
  app = new AppWindow(tamwick);
  const root = createRoot(document.body.appendChild(document.createElement("div")));
  close = () => root.unmount();
  await act(async () => root.render(<AppRoot app={app} screens={screens} />));
});

afterEach(async () => {
  await act(close);
  vi.useRealTimers();
});

const show = (section: Section) => act(async () => app.chooseSection(section));
const isVisible = (text: string) =>
  [...document.querySelectorAll("p")].some((p) => p.textContent === text && !p.closest("[hidden]"));

test("mail begins out of sight, soon after the start", async () => {
  expect(seen).toEqual([]);
  await act(async () => void vi.advanceTimersByTime(quietStart));
  expect(seen).toContain("mail comes");
  expect(isVisible("A half-written letter")).toBe(false);
});

test("a letter outlives a look elsewhere and another account", async () => {
  await show("mail");
  await show("documents");
  expect(isVisible("A half-written letter")).toBe(false);
  await act(() => tamwick.flush());
  await show("mail");
  expect(isVisible("A half-written letter")).toBe(true);
  const { connection } = tamwick.status;
  await act(async () => tamwick.sendStatus({ connection: { ...connection, generation: 1 } }));
  expect(seen).toEqual(["mail comes", "account 0", "letter kept", "account 1"]);
});

test("a handed-over song shows and starts the player", async () => {
  const song = { id: "song", name: "Song.mp3" } as QueueRow;
  await act(async () => tamwick.handOver({ kind: "music", rows: [song], id: "song" }));
  expect(isVisible("Plays song")).toBe(true);
  expect(seen).toEqual(["music comes"]);
});

test("a file from the system closes an empty dialog, and waits for one with changes", async () => {
  const handOver = (id: string) =>
    act(async () => {
      const model = { kind: "text", text: "" };
      const session = { id, name: `${id}.txt`, model, editable: true } as DocumentView;
      tamwick.handOver({ kind: "documents", session });
    });
  Object.assign(window, { tamwick });
  await import("../connection/connection-dialog"); // at hand, as soon after the start
  await act(async () => app.setDialog("connection"));
  await handOver("first");
  expect([dialog(), app.state.active]).toEqual([null, "first"]);

  await act(async () => app.setDialog("connection"));
  await act(async () => {
    const field = dialog()!.querySelector("input")!;
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")!.set!.call(
      field,
      "https:",
    );
    field.dispatchEvent(new Event("input", { bubbles: true }));
  });
  await handOver("second");
  await act(async () => void vi.runAllTimers());
  expect(alertText()).toBe("“second.txt” opens when you close this dialog.");
  expect(app.state.active).toBe("first");
  await act(async () => button("Done").click());
  await act(async () => void vi.runAllTimers());
  expect([dialog(), app.state.active, app.state.notice]).toEqual([null, "second", ""]);
});

test("while the window closes, a dialog stays over the file that it was opened for", async () => {
  await act(async () => void (await app.createFile("text")));
  const other = app.state.active!;
  await act(async () => void (await app.createFile("text")));
  const own = app.state.active;
  await act(async () => app.setDialog("feedback"));
  expect(dialog()).not.toBeNull();
  await act(async () => tamwick.askAbout(other));
  expect(app.state.active).toBe(own);
});

test("the files section comes back to the folder where it was left", async () => {
  await show("files");
  await show("photos");
  await show("files");
  expect(locations.map(({ folder }) => folder)).toEqual(["", "Letters"]);
});
