import { expect, test } from "vitest";
import { fitNotes } from "./fit-notes";

test("a number that only a lower page holds has room for its note, too", () => {
  const [first, second] = [{ height: 20 }, { height: 30 }];
  const room = { pageHeight: 900, around: 10, split: () => undefined };
  // The row with the second number is cut on a lower page. A higher one leaves it to the next.
  const notesAbove = (height: number) => (height === 0 ? [first] : [first, second]);
  expect(fitNotes(room, [], notesAbove)).toEqual({ notes: [first, second], height: 60 });
});

test("no long note begins on a page that another one fills", () => {
  const [first, second] = [{ height: 800 }, { height: 300 }];
  const room = { pageHeight: 900, around: 10, split: () => undefined };
  const notesAbove = (height: number) => (height === 0 ? [first, second] : [first]);
  expect(fitNotes(room, [], notesAbove)).toEqual({ notes: [first], height: 630 });
});
