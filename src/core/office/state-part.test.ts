/*
 * Checks when a stored state counts as valid: the digest must fit the other parts, and damaged
 * text gives undefined instead of an error.
 */
import { expect, test } from "vitest";
import { archiveDigest } from "./archive-digest";
import {
  documentStatePart as part,
  findState,
  readState,
  rebindState,
  stateText,
} from "./state-part";
import { packageOf, partText } from "./testing/package-of";

/**
 * The digest leaves out the state part itself, so it can be taken while that part is still empty
 * and stays right once the record is filled in.
 */
function ownPackage(record: object = {}) {
  const files = packageOf({ "word/document.xml": "<a/>", [part]: "" });
  const text = stateText({ version: 1, digest: archiveDigest(files, part), model: "é", ...record });
  return files.set(part, Buffer.from(`<zezavav>${text}</zezavav>`));
}

test("a state is found until another part changes, and again once it is rebound", () => {
  const files = ownPackage();
  const state = findState(files, part);
  expect(state?.value.model).toBe("é");
  files.set("word/document.xml", Buffer.from("<b/>"));
  expect(findState(files, part)).toBeUndefined();
  rebindState(files, state);
  expect(findState(files, part)?.value.model).toBe("é");
  expect(partText(files, part)).toMatch(/^<zezavav><state>[^<]+<\/state><\/zezavav>$/);
});

// Each text fails at a different step. The repeated opening tag, for one, has no content before
// the next "<", and the last has no "<" at all.
test.each([
  ["another version", stateText({ version: 2 })],
  ["a broken line", stateText({ version: 1 }).replace("ey", "e\ny")],
  ["no record", `<state>${btoa("null")}</state>`],
  ["no JSON", "<state>abcd</state>"],
  ["no end", "<state>".repeat(3)],
])("%s is no state, and no error", (_, text) => {
  expect(readState(packageOf({ [part]: text }), part)).toBeUndefined();
});
