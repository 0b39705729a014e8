import { expect, test } from "vitest";
import { safeName } from "./safe-name";

test.each([
  ["a/b:c.txt", "a_b_c.txt"],
  ["invoice\u202etxt.exe", "invoicetxt.exe"], // which looked like a text
  [`photo.jpg${" \u00a0\u2800".repeat(50)}.exe`, "photo.jpg .exe"],
  [`${"\u957f".repeat(120)}.txt`, `${"\u957f".repeat(78)}.txt`], // 238 bytes
  [`${"x".repeat(300)}.txt`, "x".repeat(180)],
  ["", "Download"],
])("%s becomes %s", (text, name) => {
  expect(safeName(text, { replacement: "_", longest: 180, otherwise: "Download" })).toBe(name);
});
