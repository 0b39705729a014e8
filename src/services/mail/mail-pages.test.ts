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
const isShort = "Invalid message page bounds.";

test.each([
  ["no rows", { total: 3 }, isNone],
  ["too many rows", { items: rows(201) }, isNone],
  ["a row missing", { items: rows(199), total: 300 }, isShort],
  ["more rows than there are", { items: rows(3), total: 2 }, isShort],
  ["an odd revision", { items: rows(3), revision: "3" }, isShort],
])("a page with %s is refused", (_, value, message) => {
  expect(() => page(value, "inbox")).toThrow(message);
});

const row = { id: "a", subject: "The lake", created_at: "2026-05-01T09:30:00.000Z" };

test.each([
  ["a long preview", { ...row, body: "b".repeat(1_001) }, { ...row, body: "b".repeat(1_000) }],
  [
    "a preview cut within an emoji",
    { ...row, body: `${"b".repeat(999)}\ud83d` },
    { ...row, body: "b".repeat(999) },
  ],
  [
    "half a character",
    { ...row, subject: "The \ud800 lake" },
    { ...row, subject: "The \ufffd lake" },
  ],
  ["a number for a sender", { ...row, from_address: 7 }, { ...row, from_address: "" }],
  ["3 MiB of notes", { ...row, note: "n".repeat(3 * 1024 * 1024) }, row],
  ["no id", { subject: "The lake" }, undefined],
  ["an id that leads elsewhere", { ...row, id: "../a" }, undefined],
  ["another folder", { ...row, folder: "spam" }, undefined],
  ["the id of a neighbour", { ...row, id: "letter-0" }, undefined],
  ["nothing in it", null, undefined],
])("a row with %s harms no other", (_, sent, shown) => {
  const { items } = page({ items: [...rows(2), sent], total: 3 }, "inbox");
  expect(items.slice(0, 2)).toEqual(rows(2));
  expect(items.slice(2)).toMatchObject(shown ? [shown] : []);
  expect(items).toHaveLength(shown ? 3 : 2);
});
