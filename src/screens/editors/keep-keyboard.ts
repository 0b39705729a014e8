import type { MouseEvent } from "react";

/** For a row of buttons beside an editor: a click in it leaves the keyboard where one writes. */
export function keepKeyboard(event: MouseEvent) {
  event.preventDefault();
}
