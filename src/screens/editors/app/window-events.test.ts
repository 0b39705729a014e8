// @vitest-environment jsdom

import { expect, test } from "vitest";
import type { AppWindow } from "./app-window";
import { listenToWindow } from "./window-events";

test.each([
  ["<button>Play</button>", true], // it would mark every label of the window
  ['<input value="Ada">', false],
  ["<textarea readonly>Dear Ada</textarea>", false],
  ['<p contenteditable="true" tabindex="0">Dear Ada</p>', false],
])("Ctrl+A selects only in texts: %s", (html, isStopped) => {
  const end = listenToWindow({ state: {} } as AppWindow);
  document.body.innerHTML = html;
  const element = document.body.firstChild as HTMLElement;
  element.focus();
  const key = { key: "a", ctrlKey: true, bubbles: true, cancelable: true };
  const goesOn = element.dispatchEvent(new KeyboardEvent("keydown", key));
  end();
  expect(goesOn).toBe(!isStopped);
});
