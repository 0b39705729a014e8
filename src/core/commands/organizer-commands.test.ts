import { truncateSync, writeFileSync } from "node:fs";
import path from "node:path";
import { expect, test, vi } from "vitest";
import { atEachStep, systemError } from "../files/testing/file-faults";
import type {
  AttachmentStaging,
  OrganizerAccount,
  OrganizerStore,
  StagedAttachment,
} from "../services/organizer";
import { fake, testZezavav } from "../testing/test-zezavav";

const file = (id: string): StagedAttachment => ({ id, name: `${id}.txt`, size: 1, data: "YQ==" });

const context = { key: "ada", generation: 1 };

function accountWith(drafts: { id: string; attachments: StagedAttachment[] }[]): OrganizerAccount {
  return fake({ context, cache: { mail: { drafts } } });
}

function mail(organizer: Partial<OrganizerStore> = {}) {
  const staged = new Map([["new", file("new")]]);
  const attachments = fake<AttachmentStaging>({
    bind: vi.fn(),
    get: (id) => staged.get(id),
    delete: (id) => staged.delete(id),
    stage: vi.fn((files: { name: string }[]) => files.map(({ name }) => file(name))),
  });
  const draft = vi.fn(async (value: object) => value as never);
  const drafts = [{ id: "letter", attachments: [file("saved")] }];
  const account = accountWith(drafts);
  const parts = testZezavav({
    services: {
      attachments,
      organizer: fake({
        context: () => context,
        requireContext: () => {},
        account: async () => account,
        draft,
        ...organizer,
      }),
    },
  });
  return { ...parts, attachments, draft, staged };
}

test("a draft keeps files that were saved with it, and takes the staged ones", async () => {
  const { draft, run, staged } = mail();
  const value = { id: "letter", attachments: [{ id: "saved" }, { id: "new" }] };
  await run("mailDraft", { value, queue: true });
  expect(draft.mock.lastCall).toMatchObject([
    { attachments: [file("saved"), file("new")] },
    { queue: true },
  ]);
  expect(staged.size).toBe(0);
});

test.each([
  ["a missing file", [{ id: "lost" }], "Choose the missing attachment again."],
  ["an id that is none", [{ id: "../x" }], "Choose up to five valid attachments."],
  ["six files", Array(6).fill({ id: "new" }), "Choose up to five valid attachments."],
])("a draft with %s is not saved", async (_, attachments, sentence) => {
  const { draft, run } = mail();
  await expect(run("mailDraft", { value: { attachments } })).rejects.toThrow(sentence);
  expect(draft).not.toHaveBeenCalled();
});

test("a fifth draft waits for one of the four before it", async () => {
  let finish = () => {};
  const opened = new Promise<OrganizerAccount>((resolve) => {
    finish = () => resolve(accountWith([]));
  });
  const { run } = mail({ account: () => opened });
  const four = Array.from({ length: 4 }, () => run("mailDraft", { value: {} }));
  await expect(run("mailDraft", { value: {} })).rejects.toThrow(/Wait for the current draft/);
  finish();
  await Promise.all(four);
  await expect(run("mailDraft", { value: {} })).resolves.toBeDefined();
});

test("a file that may not be read is named in words, not in those of the system", async () => {
  const { folder, run, shell } = mail();
  const file = path.join(folder, "secret.txt");
  writeFileSync(file, "a");
  shell.answerDialog("chooseFiles", [file]);
  const refuse = (_: number, call: string) => {
    if (call === "openSync") throw Object.assign(systemError("EACCES"), { path: file });
  };
  await expect(atEachStep(refuse, () => run("mailAttachments", {}))).rejects.toThrow(
    "You may not open “secret.txt”.",
  );
});

test("files are attached up to 10 MiB together, and never to another account", async () => {
  let isCurrent = true;
  const requireContext = () => {
    if (!isCurrent) throw new Error("The connected account changed.");
  };
  const { attachments, folder, run, shell } = mail({ requireContext });
  const files = ["a.bin", "b.bin"].map((name) => path.join(folder, name));
  for (const name of files) {
    writeFileSync(name, "");
    truncateSync(name, 5 * 1024 * 1024 + 1);
  }
  shell.answerDialog("chooseFiles", files);
  await expect(run("mailAttachments", {})).rejects.toThrow(/totaling up to 10 MiB/);
  shell.answerDialog("chooseFiles", () => {
    isCurrent = false;
    return [files[0]];
  });
  await expect(run("mailAttachments", {})).rejects.toThrow(/account changed/);
  expect(attachments.stage).not.toHaveBeenCalled();
});

test.each([
  ["too long a file", () => new Response(new Uint8Array(10 * 1024 * 1024 + 1)), /exceeds 10 MiB/],
  ["a file that did not pass", () => new Response("", { status: 403 }), /server scan/],
])("%s is not saved", async (_, answer, sentence) => {
  const { run, shell } = testZezavav({
    services: { connection: fake({ generation: 1, libraryRequest: async () => answer() }) },
  });
  await expect(run("mailAttachmentSave", { id: "1", attachment: "2" })).rejects.toThrow(sentence);
  expect(shell.shownDialogs).toEqual([]);
});
