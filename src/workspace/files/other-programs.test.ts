// Another program saves, moves or removes an entry while it is being moved. Whatever is left,
// the next action works, the journal is empty, and no file is hidden from its user.

import {
  mkdirSync,
  readFileSync,
  readdirSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { atEachStep, countSteps, skipSyncing } from "../../core/files/testing/file-faults";
import type { MoveEntry } from "../helpers/move-entry";
import { moveInProcess } from "./testing/move-in-process";
import { keptTexts, workFolder } from "./testing/work-folder";

skipSyncing();
beforeEach(() => void vi.spyOn(console, "error").mockImplementation(() => {}));

const source = "Documents/Plans/plan.txt";
const destination = "Documents/plan.txt";

/** A file with a version, and the first helper that moves it. All others work as usual. */
async function planWith(
  move: (at: (file: string) => string, ...to: Parameters<MoveEntry>) => void,
) {
  const work = workFolder();
  const { at, save, start, workspace } = work;
  await save(source, "plan 1", "plan 2");
  const first = vi.fn(moveInProcess).mockImplementationOnce(async (...request) => {
    move(at, ...request);
    throw new Error("The move was stopped.");
  });
  const action = start({ move: first }).perform("move", source, { folder: "Documents" });
  const told = await action.then(
    () => "done",
    (error: Error) => error.message,
  );
  const { actions, perform } = start({ move: moveInProcess });
  await perform("mkdir", undefined, { name: "Next" });
  expect(await actions.needsRecovery(null)).toBe(false);
  const { items, issues } = await actions.trash();
  expect(issues).toEqual([]);
  const hidden = readdirSync(workspace, { recursive: true }).map(String);
  expect(hidden.filter((name) => /tamwick-fileop-[^/]*$/.test(name))).toHaveLength(items.length);
  return { ...work, told, items, perform, texts: keptTexts(work.store) };
}

const saveAnew = (file: string) => {
  writeFileSync(`${file}.new`, "saved anew");
  renameSync(`${file}.new`, file);
};

test.each<[string, (at: (file: string) => string) => void, told: string, texts: string[]]>([
  ["saves it", (at) => saveAnew(at(source)), "stopped", ["saved anew < plan 1"]],
  ["removes it", (at) => rmSync(at(source)), "stopped", []],
  ["takes it away", (at) => renameSync(at(source), at("elsewhere.txt")), "stopped", ["plan 2"]],
  [
    "puts a file into the place of its folder",
    (at) => {
      rmSync(at("Documents/Plans"), { recursive: true });
      writeFileSync(at("Documents/Plans"), "a file");
    },
    "stopped",
    ["a file"],
  ],
  [
    "puts a link into the place of its folder",
    (at) => {
      renameSync(at("Documents/Plans"), at("Next disk"));
      symlinkSync(at("Next disk"), at("Documents/Plans"));
    },
    "stopped",
    ["plan 2"],
  ],
  [
    "saves it where it has just come to",
    (at) => {
      renameSync(at(source), at(destination));
      saveAnew(at(destination));
    },
    "done",
    ["saved anew < plan 1"],
  ],
])("another program %s", async (_, meddle, told, texts) => {
  const plan = await planWith(meddle);
  expect(plan.told).toContain(told);
  expect(plan.texts).toEqual(texts);
});

// Who may write to the workspace can exchange any hidden folder in it, and look for the moment.
test.each([
  ["a link", (elsewhere: string, place: string) => symlinkSync(elsewhere, place)],
  [
    "a folder with a link",
    (elsewhere: string, place: string) => {
      mkdirSync(place);
      symlinkSync(elsewhere, path.join(place, "payload"));
    },
  ],
])("%s in the place of a copy's hidden folder leads no file elsewhere", async (_, put) => {
  const { at, folder, save, start, workspace } = workFolder();
  await save("Plans/Ideas/idea.txt", "idea");
  const elsewhere = path.join(folder, "private");
  mkdirSync(elsewhere);
  const { perform, actions } = start({ move: moveInProcess });
  const copy = (name: string) => perform("copy", "Plans", { name });
  const steps = await countSteps(() => copy("Copy"));
  let exchanged = 0;
  for (let now = 1; now <= steps; now += 1) {
    const exchange = () => {
      const hidden = readdirSync(workspace).find((name) => name.startsWith(".tamwick-fileop-"));
      if (!hidden) return;
      exchanged += 1;
      renameSync(at(hidden), at("aside"));
      put(elsewhere, at(hidden));
    };
    await atEachStep(
      (step) => step === now && exchange(),
      () => copy(`Copy ${now}`).catch(() => undefined),
    );
    expect(readdirSync(elsewhere), `step ${now}`).toEqual([]);
    await perform("mkdir", undefined, { name: "Next" });
    expect(await actions.needsRecovery(null)).toBe(false);
    for (const name of readdirSync(workspace))
      if (name !== "Plans") rmSync(at(name), { recursive: true });
  }
  expect(exchanged).toBeGreaterThan(20);
});

/** As a helper leaves it that is killed half way. */
function hold(at: (file: string) => string, { capture }: { capture?: string | undefined } = {}) {
  mkdirSync(path.dirname(at(capture!)));
  renameSync(at(source), at(capture!));
}

test.each([false, true])(
  "a file that a helper held goes back when its folder has another name, and a new one its place: %s",
  async (isReplaced) => {
    const { at } = await planWith((at, _workspace, _source, _destination, options) => {
      hold(at, options);
      renameSync(at("Documents/Plans"), at("Documents/Ideas"));
      if (isReplaced) mkdirSync(at("Documents/Plans"));
    });
    expect(readFileSync(at("Documents/Ideas/plan.txt"), "utf8")).toBe("plan 2");
  },
);

test("a file that a helper held is in the Trash when both of its places are taken", async () => {
  const { at, items, perform } = await planWith(
    (at, _workspace, _source, _destination, options) => {
      hold(at, options);
      for (const place of [source, destination]) writeFileSync(at(place), "other");
    },
  );
  expect(items).toMatchObject([{ original: source }]);
  await perform("restore", undefined, { trashId: items[0]!.id, name: "back.txt" });
  expect(readFileSync(at("back.txt"), "utf8")).toBe("plan 2");
});

test("what earlier versions of the application have left unsettled, or a disk has damaged, stops nothing", async () => {
  const { at, folder, start } = workFolder();
  const journal = path.join(folder, "data/file-operations");
  const { perform } = start({ move: moveInProcess });
  const stuck = { version: 1, kind: "move", state: "attention", source: "a.txt", directory: false };
  const records = {
    "00000000-0000-4000-8000-000000000001": JSON.stringify({
      ...stuck,
      id: "00000000-0000-4000-8000-000000000001",
      destination: "b.txt",
      privatePayloads: [],
      identity: "1:1",
      created: 1,
    }),
    "00000000-0000-4000-8000-000000000002": '{"version":1,',
    "00000000-0000-4000-8000-000000000003": "",
  };
  await perform("mkdir", undefined, { name: "First" });
  for (const [id, record] of Object.entries(records))
    writeFileSync(path.join(journal, `${id}.json`), record);
  const held = ".tamwick-fileop-00000000-0000-4000-8000-000000000002";
  mkdirSync(at(held));
  writeFileSync(at(`${held}/payload`), "kept");

  const next = start({ move: moveInProcess });
  await next.perform("mkdir", undefined, { name: "Next" });
  const { items, issues } = await next.actions.trash();
  expect(issues).toEqual([]);
  await next.perform("restore", undefined, { trashId: items[0]!.id, name: "found.txt" });
  expect(readFileSync(at("found.txt"), "utf8")).toBe("kept");
});
