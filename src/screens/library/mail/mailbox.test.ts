import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { MailView } from "../../../core/model/mail";
import { fakeTamwick, type FakeTamwick } from "../../testing/fake-tamwick";
import { Mailbox } from "./mailbox";

let tamwick: FakeTamwick;
let mailbox: Mailbox;
let reports: string[];
/** Answers to what was asked, in that order. */
let answers: ((outcome: string | Error) => void)[];

function later<Answer>(answer: (text: string) => Answer) {
  return () =>
    new Promise<Answer>((resolve, reject) => {
      answers.push((outcome) =>
        outcome instanceof Error ? reject(outcome) : resolve(answer(outcome)),
      );
    });
}

const viewOf = (subject: string) =>
  ({ items: [{ id: "a", subject }], folders: [], drafts: [] }) as unknown as MailView;
const subjects = () => mailbox.state.view.items.map(({ subject }) => subject);
const row = (id: string) => ({ id, subject: id });

beforeEach(() => {
  vi.useFakeTimers();
  [answers, reports] = [[], []];
  tamwick = fakeTamwick({
    mailView: later(viewOf),
    mailRefresh: later(viewOf),
    mailMessage: later((text) => ({ id: "a", text })),
    moveMail: later(() => {}),
  });
  vi.stubGlobal("window", { tamwick });
  mailbox = new Mailbox((message) => reports.push(message));
  const end = mailbox.start();
  onTestFinished(() => {
    end();
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });
});

/** To the question with this number, from 0 on. */
async function answer(question: number, outcome: string | Error) {
  answers[question]!(outcome);
  await vi.advanceTimersByTimeAsync(0);
}

test("what was kept never takes the place of what the server said", async () => {
  await answer(1, "from the server");
  expect(mailbox.state.isChecking).toBe(false);
  await answer(0, "kept");
  expect(subjects()).toEqual(["from the server"]);
});

test("answers for a folder that was left change nothing", async () => {
  mailbox.chooseFolder("spam");
  await answer(2, "spam");
  await answer(1, "inbox");
  await answer(0, new Error("The inbox is gone."));
  expect([subjects(), mailbox.state.isChecking, reports]).toEqual([["spam"], true, []]);
});

test("the folder is checked each minute, and only a check by hand tells why it failed", async () => {
  await answer(1, new Error("Nobody answers."));
  expect(reports).toEqual([]);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(tamwick.requests.at(-1)).toEqual({
    command: "mailRefresh",
    payload: { folder: "inbox", automatic: true },
  });
  void mailbox.check();
  mailbox.chooseFolder("spam"); // who has gone on hears it there
  await answer(3, new Error("Nobody answers."));
  expect(reports.at(-1)).toBe("Nobody answers.");
});

test("a late message opens nothing anew", async () => {
  void mailbox.open(row("first"));
  void mailbox.open(row("second"));
  await answer(2, "first");
  expect(mailbox.state.opened).toEqual({ id: "second", row: row("second") });
  await answer(3, new Error("This message is gone."));
  expect(mailbox.state.opened).toMatchObject({ error: "This message is gone." });
  void mailbox.open(row("third"));
  mailbox.close();
  await answer(4, "third");
  expect(mailbox.state.opened).toBeNull();
});

test("a message opened while another one moves stays open", async () => {
  void mailbox.open(row("first"));
  await answer(2, "first");
  void mailbox.move();
  expect(tamwick.requests.at(-1)!.payload).toEqual({ id: "first", folder: "spam" });
  void mailbox.open(row("second"));
  await answer(3, "moved");
  expect(mailbox.state.opened?.id).toBe("second");
});

test("a letter that comes back is told once after each start", async () => {
  const drafts = [{ id: "l", subject: "Lunch", error: "Nobody is called “ben”." }];
  const view = { ...viewOf("a"), drafts } as unknown as MailView;
  tamwick.answer({ mailView: () => view, mailRefresh: () => view });
  await vi.advanceTimersByTimeAsync(180_000);
  const message = "“Lunch” wasn’t sent: Nobody is called “ben”.";
  expect(reports).toEqual([message]);
  mailbox.start();
  await vi.advanceTimersByTimeAsync(0);
  expect(reports).toEqual([message, message]);
});
