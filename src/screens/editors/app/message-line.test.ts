import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { MessageLine } from "./message-line";

let notice = "";
let line: MessageLine;

beforeEach(() => {
  vi.useFakeTimers();
  line = new MessageLine((message) => (notice = message.notice));
});

afterEach(() => void vi.useRealTimers());

test("what a place tells goes with the next thing that works there, and not before it was read", () => {
  const [music, letter] = [line.at("music"), line.at("letter")];
  music.report("This song can’t be played.");
  letter.works();
  letter.report("");
  vi.advanceTimersByTime(10_000);
  expect(notice).toBe("This song can’t be played.");
  music.works();
  vi.runAllTimers();
  expect(notice).toBe("");

  letter.report("This can’t be pasted.");
  letter.works();
  vi.advanceTimersByTime(1_000);
  expect(notice).toBe("This can’t be pasted.");
  letter.report("Nor can this."); // which is to be read as long
  vi.advanceTimersByTime(3_500);
  expect(notice).toBe("Nor can this.");
  letter.works();
  vi.runAllTimers();
  expect(notice).toBe("");
});

test("a later message of another place stays", () => {
  line.at("music").report("This song can’t be played.");
  line.at("music").works();
  line.report("The disk is full.");
  vi.runAllTimers();
  line.at("music").report("");
  expect(notice).toBe("The disk is full.");
});

test("whoever does something else can still read what went wrong before", () => {
  line.at("mail").report("Your letter wasn’t sent.");
  line.works();
  vi.advanceTimersByTime(3_000);
  expect(notice).toBe("Your letter wasn’t sent.");
  vi.advanceTimersByTime(1_000);
  expect(notice).toBe("");
});
