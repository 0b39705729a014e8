// Two computers of one user in the real window, one in New York and one in Berlin, with and
// without a connection.

import path from "node:path";
import type { Page } from "playwright-core";
import { expect, onTestFinished, test, vi } from "vitest";
import { accessibilityFaults } from "../../../testing/accessibility-faults";
import { openApplication } from "../../../testing/open-application";
import { pairInWindow } from "../../../testing/pair-in-window";
import { press, trustedServer, userComputer } from "../../../testing/user-computer";

async function office() {
  const { folder } = await userComputer();
  const server = await trustedServer(folder);
  return {
    server,
    async computer(zone: string) {
      vi.stubEnv("TZ", zone);
      const { page, end } = await openApplication(path.join(folder, path.basename(zone)));
      onTestFinished(end);
      await pairInWindow(page, server);
      return page;
    },
  };
}

async function type(page: Page, ...fields: string[]) {
  for (const text of fields) {
    await page.keyboard.type(text);
    await page.keyboard.press("Tab");
  }
}

test("what was planned without a connection is on the same day everywhere", async () => {
  const { server, computer } = await office();
  // Strangers send invitations, too: as it is written, this one would freeze the window.
  const [start_time, end_time] = [0, 1].map(
    (day) => new Date(Date.now() + day * 86_400_000).toISOString(), // also there when today ends meanwhile
  );
  const title = `Dinne${"\u0301".repeat(60_000)}r`;
  const invitation = { title, start_time, end_time, external: true, readOnly: true };
  server.organizer.connectedCalendar.push({ id: "invitation", ...invitation });
  const newYork = await computer("America/New_York");
  await press(newYork, "Calendar");
  await newYork.getByText("Up to date.").nth(1).waitFor();
  await newYork.locator(".open-item").getByText("Dinne").waitFor();
  await server.goOffline();

  await press(newYork, "New event");
  await type(newYork, "At the lake");
  await newYork.getByLabel("All-day event").check();
  const dialog = newYork.getByRole("dialog");
  await dialog.getByRole("textbox", { name: "Start" }).fill("2026-05-01");
  await dialog.getByRole("textbox", { name: "End" }).fill("2026-05-03");
  await dialog.getByText("The last day of this event is Saturday, May 2.").waitFor();
  await newYork.keyboard.press("Enter");
  await newYork.getByText("1 changes saved offline").waitFor();
  await press(newYork, "Contacts");
  await press(newYork, "New contact");
  await type(newYork, "Ada Winter", "ada@example.com");
  await newYork.keyboard.press("Enter");
  await newYork.getByText("ada@example.com").waitFor();

  await press(newYork, "Tasks");
  await press(newYork, "New task");
  await type(newYork, "Skates", "", "010227"); // the year has two digits
  await newYork.keyboard.type("0900AM");
  await newYork.keyboard.press("Enter");
  await newYork.getByText("Skates").waitFor();

  await server.goOnline();
  await press(newYork, "Sync now");
  await expect.poll(() => server.organizer.items("contacts")).toHaveLength(1);
  const due_date = "2027-01-02T14:00:00.000Z";
  await expect.poll(() => server.organizer.items("tasks")).toMatchObject([{ due_date }]);

  const berlin = await computer("Europe/Berlin");
  for (const section of ["Tasks", "Contacts", "Calendar"]) {
    await press(berlin, section);
    await berlin.getByText("Up to date.").nth(1).waitFor();
    expect(await accessibilityFaults(berlin)).toEqual([]);
  }
  await berlin.getByRole("searchbox").fill("lake");
  await berlin.getByText("May 1, 2026 · All day").waitFor();
  await berlin.locator(".open-item").click();
  await expect
    .poll(() => berlin.getByLabel("Start", { exact: true }).inputValue())
    .toBe("2026-05-01");
  expect(await accessibilityFaults(berlin)).toEqual([]);
});

test("a contact that is being written outlives the application", async () => {
  const { open } = await userComputer();
  const first = await open();
  await press(first.page, "Contacts");
  await press(first.page, "New contact");
  await type(first.page, "Ada Winter");
  await first.page.keyboard.type("ada@");
  await first.end(); // as at a log-out

  const { page } = await open();
  await press(page, "Contacts");
  await page.getByRole("dialog", { name: "New contact" }).waitFor();
  await page.keyboard.type("example.com");
  await page.keyboard.press("Enter");
  await page.locator(".open-item").getByText("ada@example.com").waitFor();
});
