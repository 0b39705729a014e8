import { mkdirSync, readdirSync, writeFileSync } from "node:fs";
import path from "node:path";
import { expect, test, vi } from "vitest";
import type { ContentPage } from "../model/content";
import { TemplateLibrary } from "../../services/templates/template-library";
import { fake, testZezavav } from "../testing/test-zezavav";
import { mayCopyTo } from "./keep-here";
import { templateCommands } from "./template-commands";

/** The files of the folder "Private" are kept on this computer. */
function withPrivateFolder(questions: string[] = []) {
  const keepHere = vi.fn(async () => {});
  const isPrivate = (place: string) => place.startsWith("Private/");
  const { zezavav, shell, store, run } = testZezavav({
    services: {
      connection: fake({
        exposes: async (source: string, target: string) => isPrivate(source) && !isPrivate(target),
        keepHere,
        questions: () => questions,
        syncNow: () => ({ scheduled: true }),
      }),
    },
  });
  const at = (place: string) => path.join(store.workspace, place);
  return {
    zezavav,
    at,
    shell,
    run,
    keepHere,
    copy: (to: string) => mayCopyTo(zezavav, [at("Private/a.txt")], at(to)),
  };
}

test.each([
  ["stays here, too", 0, true, [["Documents/b.txt", true]]],
  ["is synced", 1, true, []],
  ["isn’t made", 2, false, []],
])("a copy of a private file %s, as its user says", async (_, answer, isMade, rules) => {
  const { copy, shell, keepHere } = withPrivateFolder();
  shell.answerDialog("ask", answer);
  expect(await copy("Documents/b.txt")).toBe(isMade);
  expect(keepHere.mock.calls).toEqual(rules);
});

test("“Sync now” asks about what may be private, until its user has enough", async () => {
  const { at, keepHere, run, shell } = withPrivateFolder(["a.txt.old", "Letters", "c.txt.old"]);
  writeFileSync(at("a.txt.old"), "private");
  for (const answer of [0, 1, 2]) shell.answerDialog("ask", answer);
  await run("sync", {});
  expect(keepHere.mock.calls).toEqual([
    ["a.txt.old", true],
    ["Letters", false],
  ]);
  const buttons = ["Keep here", "Don’t sync", "Don’t sync"]; // only the first one is here
  expect(shell.shownDialogs).toMatchObject(
    buttons.map((keep) => ({ options: { buttons: [keep, "Sync", "Cancel"] } })),
  );
});

test("photos that are imported, and one that is saved, are copies, too", async () => {
  const { zezavav, at, keepHere, run, shell } = withPrivateFolder();
  const photos = [at("Private/a.jpg"), at("Private/b.jpg")];
  shell.answerDialog("chooseFiles", photos);
  shell.answerDialog("ask", 0);
  zezavav.services.contentLibrary = fake({
    async importPhotos(files: string[], mayMake: (file: string, copy: string) => Promise<boolean>) {
      for (const file of files) await mayMake(file, at(`Photos/${path.basename(file)}`));
      return fake<ContentPage>({});
    },
    photoDownload: () => ({ bytes: Buffer.alloc(0), name: "a.jpg", source: photos[0]! }),
  });
  await run("photosImport", {});
  expect(keepHere.mock.calls).toEqual([
    ["Photos/a.jpg", true],
    ["Photos/b.jpg", true],
  ]);
  shell.answerDialog("chooseTarget", at("Photos/c.jpg"));
  shell.answerDialog("ask", 2);
  expect(await run("photoSave", { id: "1" })).toBeNull();
});

test("nobody is asked about a copy that stays in its private folder, or leaves the workspace", async () => {
  const { copy } = withPrivateFolder();
  expect(await copy("Private/b.txt")).toBe(true);
  expect(await copy("../b.txt")).toBe(true);
});

test("a template made of a private file is a copy, too", async () => {
  const { zezavav, at, shell } = withPrivateFolder();
  for (const folder of ["Private", "Templates"]) mkdirSync(at(folder));
  writeFileSync(at("Private/a.txt"), "private");
  const { id, model } = await zezavav.store.open(at("Private/a.txt"));
  zezavav.services.templateLibrary = new TemplateLibrary(zezavav.store.workspace, () => {});
  shell.answerDialog("ask", 2);
  expect(await templateCommands.saveTemplate(zezavav, { id, model, name: "Letter" })).toBeNull();
  expect(readdirSync(at("Templates"))).toEqual([]);
});
