import { expect, test } from "vitest";
import type { CalendarDeleteOptions, OrganizerItem } from "../../core/model/organizer";
import { serverForTest } from "../../testing/server/server-for-test";
import { calendarDeletionTargets } from "./calendar-deletion";
import { computerForTest } from "./testing/computer-for-test";

const now = new Date(2026, 4, 10, 15).getTime();
const local = (day: number, hour = 0) => new Date(2026, 4, day, hour).toISOString();
const lasting = (start: string, end: string, more: Partial<OrganizerItem> = {}) =>
  ({ start_time: start, end_time: end, ...more }) as OrganizerItem;

const calendar = [
  lasting(local(9, 20), local(10), { id: "until midnight" }),
  lasting(local(9, 20), local(10, 1), { id: "over midnight" }),
  lasting("2026-05-09", "2026-05-09T00:00:00Z", { id: "all yesterday", all_day: true }),
  lasting("2026-05-10T00:00:00Z", "2026-05-10", { id: "all today", all_day: true }),
  lasting(local(1), "", { id: "without end" }),
  lasting(local(2), local(3), { id: "old", series_id: "s" }),
  lasting(local(2), local(3), { id: "of a friend", series_id: "s", isShared: true }),
  lasting(local(20), local(21), { id: "coming", series_id: "s" }),
];
const tasks = [
  { id: "late", due_date: local(9, 23), status: "completed" },
  { id: "today", due_date: local(10, 1) },
  { id: "some day", due_date: null },
];

test.each<[CalendarDeleteOptions, string[]]>([
  [{ scope: "one", id: "coming" }, ["coming"]],
  [{ scope: "one", id: "of a friend" }, []],
  [{ scope: "series", id: "old" }, ["old", "coming"]],
  [{ scope: "pastSeries", id: "coming" }, ["old"]],
  [
    { scope: "cleanup", appointments: true, tasks: false },
    ["until midnight", "all yesterday", "old"],
  ],
  [{ scope: "cleanup", appointments: false, tasks: true }, ["late"]],
])("%j deletes %j", (options, ids) => {
  const targets = calendarDeletionTargets({ calendar, tasks }, options, now);
  expect(targets.map(({ item }) => item.id)).toEqual(ids);
});

test("only what was previewed is deleted, once and also on the server", async () => {
  const server = await serverForTest();
  const { store } = computerForTest(server);
  for (const series_id of ["s", "s", "other"])
    server.organizer.save("calendar", { title: "Lunch", series_id });
  await store.sync();
  const [{ id }] = server.organizer.items("calendar") as [OrganizerItem];
  const options: CalendarDeleteOptions = { scope: "series", id };
  const early = await store.previewCalendarDelete(options);
  expect(early).toMatchObject({ appointments: 2, tasks: 0 });
  server.organizer.save("calendar", { id, title: "Dinner" });
  await store.sync();
  await expect(store.confirmCalendarDelete(early.token)).rejects.toThrow("The calendar changed.");

  const { token } = await store.previewCalendarDelete(options);
  expect(await store.confirmCalendarDelete(token)).toBe(2);
  await expect(store.confirmCalendarDelete(token)).rejects.toThrow("Preview the deletion again.");
  await store.sync();
  expect(server.organizer.items("calendar")).toMatchObject([{ series_id: "other" }]);
});
