import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { AttachmentView, MailDraftEdit, MailDraftView } from "../../../core/model/mail";
import { fakeTamwick, type FakeTamwick } from "../../testing/fake-tamwick";
import { LetterInWork } from "./letter-in-work";
import { newMailDraft } from "./mail-draft";

let tamwick: FakeTamwick;
let letter: LetterInWork;
let drafts: MailDraftView[];
let failure: Error | undefined;
const sizes = new Map([["large", 9 * 1024 * 1024]]);
const file = (id: string): AttachmentView => ({ id, name: `${id}.txt`, size: sizes.get(id) ?? 1 });

async function store(value: MailDraftEdit): Promise<MailDraftView> {
  if (failure) throw failure;
  await new Promise((resolve) => setTimeout(resolve, 100));
  const attachments = value.attachments!.map(({ id }) => file(id));
  const saved = { ...newMailDraft(), ...value, attachments };
  drafts = [saved];
  return saved;
}

const asked = (command: string) =>
  tamwick.requests.filter((each) => each.command === command).map(({ payload }) => payload);

beforeEach(() => {
  vi.useFakeTimers();
  [drafts, failure] = [[], undefined];
  tamwick = fakeTamwick({
    mailDraft: ({ value }) => store(value),
    mailAttachmentRelease: () => true,
  });
  vi.stubGlobal("window", { tamwick });
  letter = new LetterInWork(newMailDraft(), "ada");
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });
});

async function attach(...ids: string[]) {
  tamwick.answer({ mailAttachments: () => ids.map(file) });
  const attached = letter.attach();
  attached.catch(() => {}); // whoever waits for it hears of it
  await vi.advanceTimersByTimeAsync(200);
  return attached;
}

test("words are saved when the user pauses, and once", async () => {
  letter.change({ body: "Dear" });
  await vi.advanceTimersByTimeAsync(449);
  letter.change({ body: "Dear Ada" });
  await vi.advanceTimersByTimeAsync(449);
  expect(drafts).toEqual([]);
  await vi.advanceTimersByTimeAsync(200);
  expect(drafts).toMatchObject([{ body: "Dear Ada" }]);
  await letter.keep();
  expect(asked("mailDraft")).toHaveLength(1);
});

test("steady typing is saved, too", async () => {
  for (let key = 1; key <= 60; key += 1) {
    letter.change({ body: "x".repeat(key) });
    await vi.advanceTimersByTimeAsync(100);
  }
  expect(drafts).toMatchObject([{ body: "x".repeat(50) }]);
});

test("the last words are saved last", async () => {
  letter.change({ body: "first" });
  void letter.keep();
  letter.change({ body: "second" });
  void letter.save(store);
  letter.change({ body: "third" }); // typed while the second is being saved
  await vi.advanceTimersByTimeAsync(2_000);
  expect(drafts).toMatchObject([{ body: "third" }]);
  expect(letter.state.draft.body).toBe("third");
});

test("a save that fails is told until the words are safe", async () => {
  failure = new Error("The disk is full.");
  letter.change({ body: "Dear" });
  await vi.advanceTimersByTimeAsync(450);
  expect(letter.state).toMatchObject({ problem: "The disk is full.", draft: { body: "Dear" } });
  await expect(letter.keep()).rejects.toThrow("The disk is full."); // so the window stays open
  failure = undefined;
  void letter.keep();
  await vi.advanceTimersByTimeAsync(200);
  expect([letter.state.problem, drafts.length]).toEqual(["", 1]);
});

test("files that don't fit are let go, and so are those that no draft holds", async () => {
  await attach("a", "large");
  await expect(attach("large")).rejects.toThrow("Choose up to five attachments, totaling 10 MiB.");
  await expect(attach("b", "c", "d", "e")).rejects.toThrow("up to five");
  expect(letter.state.draft.attachments).toEqual([file("a"), file("large")]);
  expect(drafts).toMatchObject([{ attachments: [file("a"), file("large")] }]); // at once
  failure = new Error("The disk is full.");
  await expect(attach("b")).rejects.toThrow("The disk is full.");
  letter.end();
  await vi.advanceTimersByTimeAsync(0);
  expect(asked("mailAttachmentRelease")).toEqual([
    { ids: ["large"] },
    { ids: ["b", "c", "d", "e"] },
    { ids: ["a", "large", "b"] },
  ]);
});
