// Keys and events of the whole window. While a dialog is open, only full screen
// and its toolbar answer. What the browser would do with such keys (save the page,
// open another window, search, select every label) never happens.

import type { DocumentView } from "../../../core/model/document-session";
import { shortcutKey } from "../../shortcut-key";
import type { AppWindow } from "./app-window";
import { goToNextArea } from "./areas";
import { createFile } from "./create-file";

export function listenToWindow(app: AppWindow): () => void {
  const key = (event: KeyboardEvent) => pressKey(app, event);
  const enter = heldEnter();
  const merged = (event: Event) => app.showMerged((event as CustomEvent<DocumentView[]>).detail);
  window.addEventListener("keydown", enter, true);
  window.addEventListener("keydown", key);
  window.addEventListener("beforeinput", keepUndoInField, true);
  window.addEventListener("tamwick-open-merged", merged);
  return () => {
    window.removeEventListener("keydown", enter, true);
    window.removeEventListener("keydown", key);
    window.removeEventListener("beforeinput", keepUndoInField, true);
    window.removeEventListener("tamwick-open-merged", merged);
  };
}

/**
 * Enter repeats while it is held down, and would also press what has come up meanwhile: "Delete",
 * in answer to a question that nobody has read.
 */
function heldEnter(): (event: KeyboardEvent) => void {
  let pressed: EventTarget | null = null;
  return (event) => {
    if (event.key !== "Enter") return;
    if (!event.repeat) pressed = event.target;
    if (event.target === pressed) return;
    event.preventDefault();
    event.stopPropagation();
  };
}

/**
 * The browser has one history for all fields of the window, and would undo what was typed last
 * anywhere, also in a file out of sight or in the unseen field of the cells.
 */
function keepUndoInField(event: InputEvent) {
  const field = event.target as Element;
  const holder = document.activeElement!;
  const isInOtherField = holder !== field && holder.matches(":read-write");
  const isUndo = event.inputType.startsWith("history");
  if (!isUndo || (field.checkVisibility({ checkOpacity: true }) && !isInOtherField)) return;
  event.preventDefault();
  event.stopPropagation(); // editors with a history of their own would answer
}

function pressKey(app: AppWindow, event: KeyboardEvent) {
  const action = keyAction(app, event);
  if (!action) return;
  event.preventDefault();
  if (!event.repeat) action();
}

function keyAction(app: AppWindow, event: KeyboardEvent): (() => unknown) | undefined {
  const isFullScreen = app.state.status?.fullScreen ?? false;
  const isModified = event.ctrlKey || event.metaKey;
  const hasDialog = document.querySelector('[role="dialog"]') !== null;

  if (event.key === "F11") return () => app.setFullScreen(!isFullScreen);
  if (event.key === "F1" && isModified && isFullScreen) return () => app.toggleToolbar();
  const isFree = !hasDialog && !event.defaultPrevented && !event.isComposing;
  if (event.key === "Escape" && isFullScreen && isFree) return () => app.setFullScreen(false);
  if (event.key === "F6" && !isModified && !event.altKey && !hasDialog)
    return () => goToNextArea(event.shiftKey ? -1 : 1);
  if (!isModified) return undefined;

  const actions: Record<string, () => unknown> = {
    s: () => app.save(event.shiftKey),
    p: () => app.print("preview"),
    o: () => app.openFile(),
    n: () => createFile(app),
  };
  const name = shortcutKey(event);
  if (name === "a" && !document.activeElement?.matches(":read-write, [readonly]")) return () => {};
  const action = Object.hasOwn(actions, name) ? actions[name] : undefined;
  return action && hasDialog ? () => {} : action;
}
