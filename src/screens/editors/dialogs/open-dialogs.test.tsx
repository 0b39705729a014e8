// @vitest-environment jsdom

import { act, type ReactNode } from "react";
import { createRoot } from "react-dom/client";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { WindowReport } from "../../look/window-notice";
import { button, dialog, fill } from "../../testing/dialog-controls";
import { FormDialog } from "./form-dialog";
import { CloseButton, Modal } from "./modal";
import { leaveDialogs, makeWay, whenNoDialog } from "./open-dialogs";

const titles = () =>
  [...document.querySelectorAll('[role="dialog"]')].map((each) => each.ariaLabel);

const press = (name: string) => act(async () => button(name).click());

const escape = () =>
  act(async () => window.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape" })));

const fields: Record<string, ReactNode> = {
  Remark: <textarea aria-label="Remark" />,
  Name: <input aria-label="Name" />,
  Photo: null,
};

let show: (...names: string[]) => Promise<void>;

beforeEach(() => {
  const root = createRoot(document.createElement("div"));
  let shown: string[] = [];
  const draw = (names: string[]) => {
    shown = names;
    root.render(
      names.map((name) => (
        <Modal key={name} title={name} onClose={() => draw(shown.filter((each) => each !== name))}>
          {fields[name]}
          <CloseButton />
        </Modal>
      )),
    );
  };
  show = (...names) => act(async () => draw(names));
  onTestFinished(() => act(async () => root.unmount()));
});

test("one Escape closes the topmost dialog alone", async () => {
  await show("Name", "Photo");
  await escape();
  expect(titles()).toEqual(["Name"]);
});

test.each([
  ["Escape", escape],
  ["the close button", () => press("Close Remark")],
  ["Cancel", () => press("Cancel")],
])("%s asks about words that would be lost", async (_, close) => {
  await show("Remark");
  await fill({ Remark: "Sings well" });
  await close();
  await escape(); // goes back to the words
  expect(() => button("Discard")).toThrow();
  await close();
  await press("Discard");
  expect(titles()).toEqual([]);
});

test("what comes meanwhile waits for words, and not for an empty dialog", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const letter = vi.fn();
  await show("Name", "Photo");
  await act(async () => makeWay());
  expect(titles()).toEqual([]);

  await show("Name", "Photo");
  dialog()!
    .querySelector("input")!
    .dispatchEvent(new Event("input", { bubbles: true }));
  await act(async () => makeWay());
  expect(titles()).toEqual(["Name"]);
  whenNoDialog(letter);
  await show("Remark"); // takes its place
  await vi.runAllTimersAsync();
  expect(letter).not.toHaveBeenCalled();
  await escape();
  await vi.runAllTimersAsync();
  expect(letter).toHaveBeenCalledOnce();
});

test("a refusal that comes after the dialog was closed is told by the window", async () => {
  const root = createRoot(document.createElement("div"));
  onTestFinished(() => act(async () => root.unmount()));
  const report = vi.fn();
  let refuse!: (sentence: string) => void;
  const create = () => new Promise<string>((resolve) => (refuse = resolve));
  await act(async () =>
    root.render(
      <WindowReport value={report}>
        <FormDialog title="New" action="Create" onApply={create} onClose={() => root.render(null)}>
          {fields.Name}
        </FormDialog>
      </WindowReport>,
    ),
  );
  await press("Create");
  await escape();
  expect(titles()).toEqual([]);
  await act(async () => refuse("The server is full."));
  expect(report.mock.lastCall).toEqual(["The server is full."]);
});

test("the window doesn't close over words that would be lost", async () => {
  await show("Remark");
  await leaveDialogs();
  await fill({ Remark: "Sings" });
  await expect(leaveDialogs()).rejects.toThrow("Finish or cancel the current edit");
});
