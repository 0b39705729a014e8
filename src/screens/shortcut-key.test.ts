import { expect, test } from "vitest";
import { shortcutKey } from "./shortcut-key";

test.each([
  ["S", "KeyS", false, "s"],
  ["a", "KeyQ", false, "a"], // French
  ["ы", "KeyS", false, "s"], // Russian
  ["ń", "KeyN", true, "ń"], // Polish, typed with AltGr
  ["é", "Digit2", false, "é"], // French
])("%s on %s, with AltGr: %s, is %s", (key, code, altKey, letter) => {
  expect(shortcutKey({ key, code, altKey })).toBe(letter);
});
