// The menu over every text of the window, by the right button of the mouse or by the keyboard:
// cut, copy, paste, and below them other spellings of a wrong word.

import { zezavavRequest } from "../zezavav-request";
import { openMenu, type MenuItem } from "./menu";
import { textPlace, type TextPlace } from "./text-place";
import { wordAtCursor } from "../wrong-words/word-at-cursor";

const rightButton = 2;

export function offerTextMenu(): void {
  document.addEventListener("contextmenu", (event) => {
    const place = textPlace(event.target as Element);
    if (event.defaultPrevented || !place) return; // what has a menu of its own keeps it
    event.preventDefault();
    void openTextMenu(place, pointOf(event, place.owner));
  });
}

async function openTextMenu(place: TextPlace, point: { x: number; y: number }) {
  const items = [...clipboardItems(place), ...(place.canChange ? await spellings(place) : [])];
  openMenu("Text", items, point, place.owner);
}

function clipboardItems({ canChange, hasSelection }: TextPlace): MenuItem[] {
  // As by the key: the text itself knows what to do with each format of the clipboard.
  const press = (key: "cut" | "copy" | "paste") => () => void zezavavRequest("clipboard", { key });
  return [
    { label: "Cut", shortcut: "Ctrl+X", enabled: canChange && hasSelection, does: press("cut") },
    { label: "Copy", shortcut: "Ctrl+C", enabled: hasSelection, does: press("copy") },
    { label: "Paste", shortcut: "Ctrl+V", enabled: canChange, does: press("paste") },
  ];
}

async function spellings({ owner }: TextPlace): Promise<MenuItem[]> {
  const found = wordAtCursor(owner);
  const others = found && (await zezavavRequest("spellings", { word: found.word }));
  if (!others) return [];
  if (others.length === 0) return ["line", { hint: `No other spelling of “${found.word}” known` }];
  return ["line", ...others.map((word) => ({ label: word, does: () => found.replace(word) }))];
}

/** By the keyboard, below the cell or line in work. Of a field only the browser knows its place. */
function pointOf({ clientX, clientY, button }: MouseEvent, owner: HTMLElement) {
  const pointer = { x: clientX, y: clientY };
  if (button === rightButton) return pointer;
  const cell = document.getElementById(owner.getAttribute("aria-activedescendant") ?? "");
  const line = owner.isContentEditable && getSelection()!.getRangeAt(0);
  const place = [...((cell || line || undefined)?.getClientRects() ?? [])].at(-1);
  return place ? { x: place.left, y: place.bottom } : pointer;
}
