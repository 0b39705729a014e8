import { expect, test } from "vitest";
import { replyTo } from "./mail-draft";

test.each([
  ["Lunch", "Re: Lunch"],
  ["RE: Lunch", "RE: Lunch"],
  [undefined, "Re: "],
])("an answer to %j is about %j", (subject, about) => {
  const answer = replyTo({ id: "a", subject, body: "At noon?", from_address: "Ada <a@b.example>" });
  expect(answer).toMatchObject({ to: "Ada <a@b.example>", subject: about, body: "\n\nAt noon?" });
});

test("an answer to one's own letter goes to those to whom it went", () => {
  const letter = { id: "a", from_address: "me@b.example", to_address: "ada@b.example" };
  expect(replyTo(letter, { isOwn: true }).to).toBe("ada@b.example");
});

test("an answer holds no more of a stranger's letter than a draft may", () => {
  const { body, subject } = replyTo({ id: "a", subject: "a".repeat(9e5), body: "a\n".repeat(4e5) });
  expect([subject.length, body.length]).toEqual([1_000, 100_000]);
});
