import { expect, test } from "vitest";
import type { OrganizerKind } from "../../core/model/organizer";
import { type CacheEdit, emptyCache } from "./organizer-cache";
import { editItem, organizerView } from "./organizer-items";

const newCache = (): CacheEdit => ({ ...emptyCache, mail: { ...emptyCache.mail } });
const paired = { isLocal: false };
const at = (start_time: string, end_time: string) => ({ title: "Lunch", start_time, end_time });

test.each<[string, OrganizerKind, object, RegExp]>([
  ["a blank name", "contacts", { name: " " }, /Enter a name/],
  ["too long a title", "tasks", { title: "t".repeat(201) }, /Enter a name/],
  ["a novel for notes", "contacts", { name: "Ada", notes: "n".repeat(16_000) }, /too large/],
  ["its end first", "calendar", at("2026-05-01T10:00Z", "2026-05-01T09:00Z"), /valid start/],
  ["no time", "calendar", { title: "Lunch" }, /valid start/],
])("an item with %s is not saved, but can be deleted", (_, kind, value, message) => {
  const cache = newCache();
  cache[kind] = [{ id: "a" }];
  const edit = { value: { id: "a", ...value } };
  expect(() => editItem(cache, kind, edit, paired)).toThrow(message);
  editItem(cache, kind, { ...edit, remove: true }, paired);
  expect(cache[kind]).toEqual([]);
});

test("three edits offline wait as one, which rests on the version of the first", () => {
  const cache = newCache();
  cache.tasks = [{ id: "a", title: "Call", updated_at: "v1", series: "kept" }];
  for (const title of ["Write", "Meet", "Visit"])
    editItem(cache, "tasks", { value: { id: "a", title, other: "ignored" } }, paired);
  const value = { id: "a", title: "Visit", updated_at: "v1", series: "kept" };
  expect(cache.tasks).toEqual([value]);
  expect(cache.pending).toMatchObject([{ action: "save", baseUpdatedAt: "v1", value }]);
});

test("an edit of what another device has changed under the form rests on what the form showed", () => {
  const cache = newCache();
  const shown = { id: "a", ...at("2026-05-01T10:00Z", "2026-05-01T11:00Z"), updated_at: "v1" };
  const moved = { id: "a", ...at("2026-04-30T09:00Z", "2026-04-30T10:00Z"), updated_at: "v2" };
  const edited = (value: object) => {
    Object.assign(cache, { calendar: [moved], pending: [] });
    editItem(cache, "calendar", { value: { id: "a", ...value }, shown }, paired);
    return [cache.calendar[0], cache.pending[0]!.baseUpdatedAt];
  };
  expect(edited({ title: "Tea" })).toEqual([{ ...moved, title: "Tea" }, "v2"]);
  const end_time = "2026-05-01T12:00Z";
  expect(edited({ end_time })).toEqual([{ ...shown, end_time }, "v1"]);
});

test("a full organizer still takes edits", () => {
  const cache = newCache();
  cache.contacts = Array.from({ length: 10_000 }, (_, id) => ({ id: `${id}`, name: "Ada" }));
  const value = { name: "Ben" };
  expect(() => editItem(cache, "contacts", { value }, paired)).toThrow("limit reached");
  editItem(cache, "contacts", { value: { id: "7", ...value } }, paired);
  expect(cache.contacts).toHaveLength(10_000);
});

test("only the server's own pictures of contacts are shown", () => {
  const photos = ["/contacts/a/images/photo", "/contacts/remote/b-1/photo", "/contacts/../a/photo"];
  const contacts = photos.map((photo) => ({ id: photo, photo, updated_at: "2026:1" }));
  const account = { context: { key: "a", generation: 3 }, status: "", isLocal: false };
  const cache = { ...emptyCache, contacts };
  const { items } = organizerView({ ...account, cache }, "contacts");
  expect(items.map(({ avatar }) => avatar)).toEqual([
    "tamwick://zezavav/artwork/3/contacts/a/images/photo?v=2026%3A1",
    "tamwick://zezavav/artwork/3/contacts/remote/b-1/photo?v=2026%3A1",
    undefined,
  ]);
});
