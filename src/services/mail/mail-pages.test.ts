import { expect, test } from "vitest";
import { page } from "./mail-pages";

const rows = (count: number) => Array.from({ length: count }, (_, at) => ({ id: `letter-${at}` }));
const revision = "a".repeat(64);

test.each([
  ["the last page of 450", { items: rows(50), total: 450, revision }, 400],
  ["an empty folder", { items: [], total: 0 }, 0],
  ["no total", { items: rows(3) }, 0],
  ["no texts", { items: [{ id: "a", subject: null, body: undefined, folder: "inbox" }] }, 0],
])("a page with %s is taken", (_, value, offset) => {
  expect(page(value, "inbox", offset).items).toEqual(value.items);
});

const isNone = "Invalid message page.";
const isOdd = "Invalid message page identity.";
const isLong = "Invalid message summary.";
const isShort = "Invalid message page bounds.";

test.each([
  ["no rows", { total: 3 }, isNone],
  ["too many rows", { items: rows(201) }, isNone],
  ["3 MiB", { items: [{ id: "a", note: "n".repeat(3 * 1024 * 1024) }], total: 1 }, isNone],
  ["a row twice", { items: [...rows(1), ...rows(1)] }, isOdd],
  ["an id that leads elsewhere", { items: [{ id: "../a" }] }, isOdd],
  ["a row of another folder", { items: [{ id: "a", folder: "spam" }] }, isOdd],
  ["a long preview", { items: [{ id: "a", body: "b".repeat(1_001) }] }, isLong],
  ["half a character", { items: [{ id: "a", subject: "\ud800" }] }, isLong],
  ["a number for a sender", { items: [{ id: "a", from_address: 7 }] }, isLong],
  ["a row missing", { items: rows(199), total: 300 }, isShort],
  ["more rows than there are", { items: rows(3), total: 2 }, isShort],
  ["an odd revision", { items: rows(3), revision: "3" }, isShort],
])("a page with %s is refused", (_, value, message) => {
  expect(() => page(value, "inbox")).toThrow(message);
});
