/**
 * The key of a shortcut, in lower case. Keyboards for Greek, Cyrillic and other scripts
 * have the Latin letters in their usual places.
 */
export function shortcutKey({
  key,
  code,
  altKey,
}: Pick<KeyboardEvent, "key" | "code" | "altKey">): string {
  // With AltGr, which some systems report as Ctrl and Alt, such a letter is text.
  const isOtherScript = key > "\u007f" && !altKey && code.startsWith("Key");
  return (isOtherScript ? code.slice(3) : key).toLowerCase();
}

/** What Ctrl+Z, Ctrl+Y and Ctrl+Shift+Z ask for. */
export function undoKey(
  event: Pick<KeyboardEvent, "key" | "code" | "altKey" | "ctrlKey" | "metaKey" | "shiftKey">,
): "undo" | "redo" | undefined {
  if (!event.ctrlKey && !event.metaKey) return undefined;
  const key = shortcutKey(event);
  if (key === "z" && !event.shiftKey) return "undo";
  return key === "z" || key === "y" ? "redo" : undefined;
}
