// @vitest-environment jsdom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test } from "vitest";
import type { WorkspaceEntry } from "../../../core/model/workspace-files";
import type { FilesLocation } from "../../editors/app/work-area/hosted-screens";
import { alertText, button, dialog, fieldValue, fill } from "../../testing/dialog-controls";
import { fakeTamwick } from "../../testing/fake-tamwick";
import { FilesPanel } from "./files-panel";

type Row = Partial<WorkspaceEntry> & { name: string };

/** The panel over folders of this size, whose pages hold one row of each name. */
async function panel(rows: Row[], { total = rows.length, failing = "" } = {}) {
  const opened: string[] = [];
  const locations: FilesLocation[] = [];
  const tamwick = fakeTamwick({
    workspaceList: ({ path = "", cursor }) => {
      const offset = Number(cursor ?? 0);
      const items = rows.map((row) => ({
        id: row.name,
        path: path ? `${path}/${row.name}` : row.name,
        directory: false,
        size: 0,
        supported: true,
        reason: "",
        selection: `selection of ${row.name}`,
        managed: false,
        ...row,
      }));
      const next = offset + 200 < total ? `${offset + 200}` : null;
      return { path, items, total, offset, next, snapshot: "" };
    },
    workspaceAction: () => {
      if (failing) throw new Error(failing);
      return { path: null, trashed: false, id: "" };
    },
  });
  Object.assign(window, { tamwick });
  const place = document.body.appendChild(document.createElement("div"));
  const root = createRoot(place);
  await act(async () =>
    root.render(
      <FilesPanel
        initialLocation={{ folder: "", cursor: null, history: [] }}
        onLocationChange={(location) => locations.push(location)}
        onOpen={(path) => opened.push(path)}
      />,
    ),
  );
  onTestFinished(async () => {
    await act(async () => root.unmount());
    place.remove();
  });
  const asked = (command: string) =>
    tamwick.requests.filter((request) => request.command === command).map(({ payload }) => payload);
  return { tamwick, opened, locations, asked, text: () => place.textContent };
}

const press = (name: string) =>
  act(async () => {
    button(name).focus();
    button(name).click();
  });

test("folders open in the panel, files in a tab, and the way back is there", async () => {
  const { opened, locations, text } = await panel([
    { name: "Projects", directory: true },
    { name: "big.bin", size: 1.5 * 1024 ** 2 },
    { name: "small", size: 1023 },
    { name: "Linked", supported: false, path: null, reason: "Links are not followed." },
  ]);
  for (const shown of ["Folder", "1.5 MB", "1023 B", "Unavailable", "Links are not followed."])
    expect(text()).toContain(shown);
  expect(button("Linked").disabled).toBe(true);
  expect(button("Up one folder").disabled).toBe(true);
  await press("Projects");
  // The keyboard goes on in the new list.
  expect(document.activeElement).toBe(button("Projects"));
  await press("small");
  expect(opened).toEqual(["Projects/small"]);
  await press("Up one folder");
  expect(locations.map(({ folder }) => folder)).toEqual(["Projects", ""]);
});

test("pages go forth and back, and a refresh begins anew", async () => {
  const { asked, text } = await panel([{ name: "a" }], { total: 1_450 });
  expect(text()).toContain(`1–1 of ${(1_450).toLocaleString()} entries`);
  for (const step of ["Next files", "Next files", "Previous files", "Refresh local files"])
    await press(step);
  expect(asked("workspaceList").map(({ cursor }) => cursor)).toEqual([
    null,
    "200",
    "400",
    "200",
    null,
  ]);
  expect(button("Previous files").disabled).toBe(true);
});

test("a folder that can't be listed says why, until another one is shown", async () => {
  const { tamwick, text } = await panel([{ name: "Slow", directory: true }]);
  let fail = () => {};
  tamwick.answer({
    workspaceList: ({ path = "" }) =>
      path === "Slow"
        ? new Promise((_, reject) => (fail = () => reject(new Error("The disk is gone."))))
        : { path, total: 0, offset: 0, next: null, snapshot: "", items: [] },
  });
  await press("Slow");
  expect(text()).toContain("Loading local files…");
  await act(async () => fail());
  expect(text()).toContain("The disk is gone.");
  expect(text()).not.toContain("This folder is empty.");
  await press("Up one folder");
  expect(text()).toContain("This folder is empty.");
  expect(text()).not.toContain("The disk is gone.");
});

test("a copy is proposed under a new name, and a refusal keeps what was typed", async () => {
  const refusal = "That name already exists. Choose a different name to keep both files.";
  const { tamwick, asked, text } = await panel([{ name: "archive.tar.gz" }], { failing: refusal });
  await press("Actions for archive.tar.gz");
  await press("Copy saved files");
  expect(fieldValue("File or folder name")).toBe("archive.tar - copy.gz");
  const { selectionStart, selectionEnd } = document.activeElement as HTMLInputElement;
  expect([selectionStart, selectionEnd]).toEqual([0, "archive.tar - copy".length]);
  await fill({ "File or folder name": "mine.gz", "Destination folder": "Documents" });
  await press("Copy saved files");
  expect(alertText()).toBe(refusal);
  expect(fieldValue("File or folder name")).toBe("mine.gz");

  tamwick.answer({ workspaceAction: () => ({ path: "", trashed: false, id: "" }) });
  await press("Copy saved files");
  expect(dialog()).toBeNull();
  expect(text()).toContain("Saved file contents copied.");
  expect(asked("workspaceAction").at(-1)).toEqual({
    kind: "copy",
    source: "archive.tar.gz",
    selection: "selection of archive.tar.gz",
    folder: "Documents",
    name: "mine.gz",
  });
  expect(asked("workspaceList")).toHaveLength(2);
});

test("an earlier version of any file is saved as a copy under a name of its own", async () => {
  const { tamwick, asked } = await panel([{ name: "plan.pdf" }]);
  tamwick.answer({ workspaceVersions: () => [{ id: "v1", created: 1, bytes: 2048 }] });
  await press("Actions for plan.pdf");
  await press("Earlier versions");
  expect(dialog()!.textContent).toContain("2.0 KB");
  await press("Save a copy");
  expect(fieldValue("File or folder name")).toBe("plan - recovered version.pdf");
  await press("Copy saved files");
  expect(asked("workspaceAction")).toMatchObject([
    { kind: "copy", source: "plan.pdf", version: "v1" },
  ]);
});

test("library folders can only be copied", async () => {
  await panel([{ name: "Documents", directory: true, managed: true }]);
  await press("Actions for Documents");
  const enabled = ["Rename", "Copy saved files", "Move", "Move to Tamwick Trash"].filter(
    (name) => !button(name).disabled,
  );
  expect(enabled).toEqual(["Copy saved files"]);
  await press("Close File actions");
  expect(document.activeElement).toBe(button("Actions for Documents"));
});

test("the Trash opens while it works, names what needs attention, and gives items back", async () => {
  const { tamwick, asked } = await panel([]);
  let answer = () => {};
  const entry = {
    name: "Notes.txt",
    original: "Documents/Notes.txt",
    directory: false,
    created: 1,
  };
  const items = [{ id: "1", ...entry, incomplete: true }];
  tamwick.answer({
    workspaceTrash: () =>
      new Promise((resolve) => (answer = () => resolve({ items, issues: ["id 7", "id 8"] }))),
  });
  await press("Trash");
  expect(button("Close Tamwick Trash").disabled).toBe(true);
  await act(async () => window.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape" })));
  expect(dialog()!.textContent).not.toContain("Tamwick Trash is empty.");
  await act(async () => answer());
  expect(alertText()).toBe(
    "An interrupted operation needs attention. Your files are preserved. Reference: id 7, id 8",
  );
  await press("Restore");
  expect(fieldValue("File or folder name")).toBe("Notes (incomplete copy).txt");
  await press("Restore from Trash");
  expect(asked("workspaceAction").at(-1)).toMatchObject({ kind: "restore", trashId: "1" });
});
