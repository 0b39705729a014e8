// What the calendar's next month costs somebody with the appointments of many years, beside
// somebody who has just begun. Needs a display and an installed browser.

import { mkdirSync, writeFileSync } from "node:fs";
import path from "node:path";
import type { Page } from "playwright-core";
import { openApplication, scratchFolder } from "../../src/testing/open-application";
import { printFigure } from "./lib/figures";
import { needWindow } from "./lib/needs";
import { endBenchmark, sharedInTrial } from "./lib/shared-window";
import { amount } from "../lib/trial";

const day = 86_400_000; // ms
const months = amount(24, 2);

needWindow();
const openCalendar = sharedInTrial(calendarWith);
const few = await openCalendar(100, 60);
const many = await openCalendar(10_000, 1_500);
const times: [number[], number[]] = [[], []];
// In turns, so that a busy machine slows them alike.
for (let month = 0; month < months; month += 1) {
  times[0].push(await stepTime(few.page, month));
  times[1].push(await stepTime(many.page, month));
}
const [comparison, time] = times.map((each) => each.sort((a, b) => a - b)[months / 2]!);
printFigure("Next month with 10,000 appointments", { time, comparison, mark: 2 });
await few.end();
await many.end();
await endBenchmark();

/** So many appointments, spread over so many days around today. */
async function calendarWith(count: number, days: number) {
  const profile = scratchFolder();
  const calendar = Array.from({ length: count }, (_, number) => {
    const start = Date.now() + ((number % days) - days / 2) * day;
    const [start_time, end_time] = [start, start + day / 24].map((time) =>
      new Date(time).toISOString(),
    );
    return { id: `${number}`, title: `Meeting ${number}`, start_time, end_time, all_day: false };
  });
  const folder = path.join(profile, "Tamwick", "Organizer");
  mkdirSync(folder, { recursive: true });
  const others = { contacts: [], tasks: [], pending: [], conflicts: [], mail: {} };
  writeFileSync(
    path.join(folder, "Local.json"),
    JSON.stringify({ version: 1, calendar, ...others }),
  );
  const application = await openApplication(profile);
  await application.page.getByRole("button", { name: "Calendar", exact: true }).click();
  await application.page.getByText("Meeting").first().waitFor();
  return application;
}

/** From the click to the drawn month, in milliseconds. There and back, around today. */
async function stepTime(page: Page, month: number): Promise<number> {
  const button = month % 2 ? "Previous month" : "Next month";
  return (await page.evaluate(`new Promise((done) => {
    const start = performance.now();
    document.querySelector('[aria-label="${button}"]').click();
    requestAnimationFrame(() => setTimeout(() => done(performance.now() - start)));
  })`)) as number;
}
