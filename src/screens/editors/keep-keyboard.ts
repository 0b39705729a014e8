// A click beside an editor leaves the keyboard where one writes.

import type { MouseEvent, PointerEvent } from "react";

/** For rows of buttons. */
export function keepKeyboard(event: MouseEvent) {
  event.preventDefault();
}

/**
 * For rows that have fields too, which take the keyboard when they are enabled. Disabled
 * controls send no mouse events, and would let the keyboard go nowhere.
 */
export function keepKeyboardOutsideFields(event: PointerEvent) {
  const target = event.target as Element;
  const field = target.closest("label")?.control ?? target.closest("input, select");
  if (!field?.matches(":enabled:not([type=checkbox])")) event.preventDefault();
}
