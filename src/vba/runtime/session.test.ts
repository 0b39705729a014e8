import { expect, test } from "vitest";
import { shown } from "../testing/run-macro";

test("a macro's text comes back as a message", () => {
  expect(shown("Debug.Print 1 + 2")).toEqual(["3"]);
});
