import { expect, test } from "vitest";
import { MessageLine } from "./message-line";

test("a place takes back its own message, and the window every one", () => {
  let notice = "";
  const line = new MessageLine((message) => (notice = message.notice));
  const [music, letter] = [line.at("music"), line.at("letter")];
  music("This song can’t be played.");
  letter("");
  expect(notice).toBe("This song can’t be played.");
  music("");
  expect(notice).toBe("");

  music("This song can’t be played.");
  letter("The disk is full.");
  music("");
  expect(notice).toBe("The disk is full.");
  line.report("");
  expect(notice).toBe("");
});
