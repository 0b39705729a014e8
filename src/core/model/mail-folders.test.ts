import { expect, test } from "vitest";
import {
  mailFolderItems,
  mergeMailFolders,
  providerMailFolders,
  validateMailFolder,
} from "./mail-folders";

test.each([
  "",
  "Inbox",
  "provider:",
  "provider:a\nb",
  `provider:${"a".repeat(992)}`,
  "toString",
  7,
])("%j is no mail folder", (folder) => {
  expect(() => validateMailFolder(folder)).toThrow("Invalid mail folder.");
});

test("folders that the server forgot stay while something of them is kept", () => {
  const row = (folder: string, label = folder) => ({ folder: `provider:${folder}`, label });
  const before = providerMailFolders([row("old"), row("empty"), row("work")]);
  const now = providerMailFolders([row("work", "Zoo"), row("new", "äpfel")]);
  const merged = mergeMailFolders(before, now, new Map([["provider:old", []]]));
  expect(merged).toEqual([
    row("work", "Zoo"),
    row("new", "äpfel"),
    { ...row("old"), cached: true },
  ]);
  expect(mailFolderItems(merged).map(({ label }) => label)).toEqual(
    ["inbox", "sent", "archive", "spam", "trash", "drafts", "outbox"].concat("äpfel", "old", "Zoo"),
  );
});

test("odd folders hide no other", () => {
  const work = { folder: "provider:work", label: "Work" };
  const odd = [{ ...work, label: "B" }, { folder: "inbox", label: "A" }, { label: "A" }, null];
  const unnamed = { folder: "provider:a/b" };
  expect(providerMailFolders([work, ...odd, unnamed])).toEqual([
    work,
    { ...unnamed, label: "a/b" },
  ]);
  expect(() => providerMailFolders({})).toThrow("exceeds the supported limit");
});
