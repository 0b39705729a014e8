// Enter confirms a dialog from each of its fields. Where several lines are written it begins
// a new one, and Ctrl+Enter confirms.

import type { KeyboardEvent } from "react";

/** For the `onKeyDownCapture` of a dialog's form: an editor in it would take the key first. */
export function confirmWithEnter(event: KeyboardEvent<HTMLFormElement>) {
  const { currentTarget: form, target, key, nativeEvent } = event;
  const isHere = form.contains(target as Node); // and not in a dialog that lies above
  if (key !== "Enter" || nativeEvent.isComposing || !isHere || !isForDialog(event)) return;
  event.preventDefault();
  event.stopPropagation();
  form.requestSubmit();
}

function isForDialog({ target, ctrlKey, metaKey }: KeyboardEvent): boolean {
  if (target instanceof HTMLSelectElement) return true; // some browsers would open the list
  const field = target as HTMLElement;
  return holdsLines(field) && (ctrlKey || metaKey || "isOneLine" in field.dataset);
}

export function holdsLines(field: HTMLElement): boolean {
  return field instanceof HTMLTextAreaElement || field.isContentEditable;
}
