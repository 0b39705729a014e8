// @vitest-environment jsdom

import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test } from "vitest";
import { WindowNotice, WindowReport } from "../../look/window-notice";
import { alertText } from "../../testing/dialog-controls";
import { Modal } from "./modal";

test("a message of the window is shown when it is news", async () => {
  const root = createRoot(document.createElement("div"));
  onTestFinished(() => act(async () => root.unmount()));
  const messageAfter = async (notice: string, shown?: string) => {
    await act(async () =>
      root.render(
        <WindowNotice value={notice}>
          <Modal title="Fill" onClose={() => {}} shown={shown}>
            …
          </Modal>
        </WindowNotice>,
      ),
    );
    return alertText();
  };

  expect(await messageAfter("Saved.")).toBeUndefined();
  expect(await messageAfter("No pattern.", "No pattern.")).toBeUndefined();
  expect(await messageAfter("No pattern.")).toBeUndefined(); // the content has taken it back
  expect(await messageAfter("The disk is full.")).toBe("The disk is full.");
  expect(await messageAfter("")).toBeUndefined();
  expect(await messageAfter("Saved.")).toBe("Saved.");
});

test.each([
  ["Use another name.", "Use another name.", ""], // the dialog's own refusal
  ["The disk is full.", "Use another name.", "The disk is full."],
])(
  "a message %j beside the refusal %j leaves %j when the dialog goes",
  async (notice, shown, left) => {
    let line = notice;
    const root = createRoot(document.createElement("div"));
    await act(async () =>
      root.render(
        <WindowReport value={(notice) => (line = notice)}>
          <WindowNotice value={notice}>
            <Modal title="Fill" onClose={() => {}} shown={shown}>
              …
            </Modal>
          </WindowNotice>
        </WindowReport>,
      ),
    );
    await act(async () => root.unmount());
    expect(line).toBe(left);
  },
);
