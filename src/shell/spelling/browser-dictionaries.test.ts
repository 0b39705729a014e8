import { symlinkSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { giveDictionaries } from "./browser-dictionaries";

test("a dictionary that can't be read doesn't keep the browser from starting", async () => {
  const told = vi.spyOn(console, "error").mockReturnValue();
  const folder = scratchFolder();
  symlinkSync("/nowhere", `${folder}/en_US.dic`);
  const dictionary = { language: "en-US", path: `${folder}/en_US` };
  expect(await giveDictionaries(`${folder}/profile`, [dictionary])).toEqual([]);
  expect(told).toHaveBeenCalledWith(expect.stringContaining("“en-US”"));
});
