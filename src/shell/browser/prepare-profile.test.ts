import { existsSync, mkdirSync, mkdtempSync, symlinkSync, writeFileSync } from "node:fs";
import path from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { crashDumps, prepareProfile, printProfiles } from "./prepare-profile";

test("a start removes what a killed instance has printed with, and what a crashed page held", async () => {
  const folder = scratchFolder();
  const profile = path.join(folder, "browser");
  const printed = mkdtempSync(printProfiles(profile));
  writeFileSync(path.join(printed, "letter"), "Dear Ada,");
  mkdirSync(crashDumps(profile), { recursive: true });
  await prepareProfile(profile);
  expect(existsSync(printed)).toBe(false);
  expect(existsSync(crashDumps(profile))).toBe(false);
  expect(path.dirname(printed)).toBe(folder); // where nobody else can put anything
});

// Folders for temporary files are emptied between two starts, and others see the names there.
test.runIf(process.platform === "linux").each([
  ["this user's is removed", 0, false],
  ["another user's stays", 1, true],
])("of old sockets, %s", async (_, otherUser, stays) => {
  const profile = path.join(scratchFolder(), "browser");
  const socket = path.join(scratchFolder(), "SingletonSocket");
  mkdirSync(profile);
  writeFileSync(socket, "");
  symlinkSync(socket, path.join(profile, "SingletonSocket"));
  const user = process.getuid!() + otherUser;
  vi.spyOn(process, "getuid").mockReturnValue(user);
  onTestFinished(() => void vi.restoreAllMocks());
  await prepareProfile(profile);
  expect(existsSync(socket)).toBe(stays);
});
