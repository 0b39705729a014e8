// A menu at a point of the window, for mouse and keyboard. Whatever is chosen happens after it
// has closed and the keyboard is back where it was.

import { borrowKeyboard } from "./borrow-keyboard";
import "./menu.css";

export type MenuItem =
  | { label: string; shortcut?: string; enabled?: boolean; does: () => void }
  | { hint: string }
  | "line";

type Point = { x: number; y: number };

/** `owner` has the keyboard and gets it back. */
export function openMenu(label: string, items: MenuItem[], { x, y }: Point, owner: HTMLElement) {
  const menu = document.createElement("div");
  menu.className = "menu";
  menu.role = "menu";
  menu.ariaLabel = label;
  menu.tabIndex = -1;
  menu.append(...items.map(elementOf));
  document.body.append(menu);
  const { width, height } = menu.getBoundingClientRect();
  menu.style.left = `${Math.max(0, Math.min(x, innerWidth - width))}px`;
  menu.style.top = `${y + height <= innerHeight ? y : Math.max(0, y - height)}px`;
  const giveBack = borrowKeyboard(menu, owner);
  const open = new AbortController();

  function close() {
    if (open.signal.aborted) return;
    open.abort();
    giveBack();
    menu.remove();
  }

  function elementOf(item: MenuItem): HTMLElement {
    if (item === "line") return document.createElement("hr");
    if ("hint" in item) {
      const hint = document.createElement("p");
      hint.textContent = item.hint;
      return hint;
    }
    const button = document.createElement("button");
    button.type = "button";
    button.role = "menuitem";
    button.disabled = item.enabled === false;
    button.textContent = item.label;
    if (item.shortcut) {
      const shortcut = document.createElement("kbd");
      shortcut.textContent = item.shortcut;
      button.append(shortcut);
    }
    button.addEventListener("click", () => {
      close();
      item.does();
    });
    return button;
  }

  menu.addEventListener("keydown", (event) => {
    event.stopPropagation(); // neither the dialog behind it nor the window hears of it
    if (event.key === "Escape" || event.key === "Tab") close();
    else if (!moveTo(menu, event.key)) return;
    event.preventDefault();
  });
  // What is selected in the text stays so.
  for (const type of ["mousedown", "contextmenu"])
    menu.addEventListener(type, (event) => event.preventDefault());
  const leave = ({ target }: Event) => {
    if (!(target instanceof Node && menu.contains(target))) close();
  };
  const options = { capture: true, signal: open.signal };
  for (const type of ["pointerdown", "wheel", "resize"])
    window.addEventListener(type, leave, options);
  window.addEventListener("blur", ({ target }) => target === window && close(), options);
}

/** Whether the key chose another item. */
function moveTo(menu: HTMLElement, key: string): boolean {
  const buttons = [...menu.querySelectorAll("button")].filter(({ disabled }) => !disabled);
  const now = buttons.indexOf(document.activeElement as HTMLButtonElement);
  const places: Record<string, number> = {
    ArrowDown: now + 1,
    ArrowUp: now < 0 ? -1 : now - 1,
    Home: 0,
    End: -1,
  };
  const next = places[key];
  if (next === undefined) return false;
  buttons.at(next % buttons.length)?.focus();
  return true;
}
