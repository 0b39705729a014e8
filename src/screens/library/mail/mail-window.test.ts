// Mail in the real window: people write without a connection, and strangers try everything.

import { once } from "node:events";
import { lstatSync, readFileSync, readdirSync } from "node:fs";
import { createServer, type AddressInfo } from "node:net";
import path from "node:path";
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { accessibilityFaults } from "../../../testing/accessibility-faults";
import { pairInWindow } from "../../../testing/pair-in-window";
import { press, trustedServer, userComputer } from "../../../testing/user-computer";
import { hostileLetters } from "./message/testing/hostile-letters";

const rowOf = (page: Page, subject: string) =>
  page.locator(".message-row").filter({ has: page.getByText(subject, { exact: true }) });

/** The files below a folder that hold a word in the clear. */
function filesWith(word: string, folder: string): string[] {
  return readdirSync(folder, { recursive: true, encoding: "utf8" }).filter((name) => {
    const file = path.join(folder, name);
    if (!lstatSync(file).isFile()) return false;
    const bytes = readFileSync(file);
    return bytes.includes(word) || bytes.includes(word, 0, "utf16le");
  });
}

test("a letter that was begun without a connection is sent after a restart", async () => {
  const { folder, profile, open } = await userComputer();
  const server = await trustedServer(folder);
  const picture = '<img data-remote-src="https://lake.invalid/ice.jpg">';
  const html_body = `It is <b>frozen</b>. ${picture}${"<br>".repeat(100)}Yours, Ada`;
  server.mail.receive({ subject: "The lake", html_body });
  const first = await open();
  await pairInWindow(first.page, server);
  await press(first.page, "Mail");
  await rowOf(first.page, "The lake").waitFor();
  expect(await accessibilityFaults(first.page)).toEqual([]);
  await first.page.getByRole("button", { name: "Check mail" }).press("Enter");
  await first.page.locator("button:focus", { hasText: "Check mail" }).waitFor();
  await server.goOffline();

  await rowOf(first.page, "The lake").click();
  const text = first.page.frameLocator("iframe");
  await text.getByText("frozen").waitFor();
  const firstWord = { position: { x: 15, y: 22 } };
  await first.page.locator("iframe").dblclick(firstWord);
  await first.page.locator("iframe").click({ ...firstWord, button: "right" });
  await first.page.getByRole("menuitem", { name: "Copy" }).click();
  expect(await accessibilityFaults(first.page)).toEqual([]);
  await first.page.getByRole("button", { name: "Show images" }).focus();
  await first.page.keyboard.press("Tab");
  await expect
    .poll(async () => {
      await first.page.keyboard.press("End");
      return text.locator("html").evaluate((html) => html.scrollTop);
    })
    .toBeGreaterThan(0);
  // Its frame asks the application for the picture, and nobody else.
  const asked = first.page.waitForRequest(/\/mail-image\/[0-9a-f-]{36}$/);
  await press(first.page, "Show images");
  await asked;
  await press(first.page, "Reply");
  await first.page.keyboard.press("Control+v");
  await first.page.keyboard.type(": then we'll skate.");
  expect(await accessibilityFaults(first.page)).toEqual([]);
  await first.end(); // before the words were saved
  expect(filesWith("skate", path.join(profile, "shell"))).toEqual([]); // where nothing is sealed

  await server.goOnline();
  const { page } = await open();
  await press(page, "Mail");
  await page.getByLabel("Mail folder").selectOption("drafts");
  await rowOf(page, "Re: The lake").click();
  await press(page, "Send…");
  await page.keyboard.press("Tab");
  await page.keyboard.press("Enter");
  await page.getByText("Message queued.").waitFor();
  await press(page, "Tasks"); // where one need not wait for the next sync
  await press(page, "Sync now");
  await expect
    .poll(() => server.mail.sent)
    .toMatchObject([
      {
        to: "Ada Winter <ada@example.com>",
        body: expect.stringMatching(/^It: then we'll skate\.\n\n/),
      },
    ]);
});

test("a letter that is open while its pairing ends is saved with it, and there after the next one", async () => {
  const { choose, folder, profile, open } = await userComputer();
  const server = await trustedServer(folder);
  const { page } = await open();
  await pairInWindow(page, server);
  await press(page, "Mail");
  await press(page, "New message");
  const dialog = page.getByRole("dialog");
  await dialog.getByLabel("Subject").fill("The lake");
  await dialog.getByRole("textbox", { name: "Message" }).fill("It is frozen.");
  choose(path.join(profile, "connection.json"));
  await press(page, "Attach files…");
  await dialog.getByText("connection.json").waitFor();
  for (const { id } of server.devices.values()) server.pairing.disconnect(id);
  await dialog.getByText("The connected account changed.").waitFor();
  await page.keyboard.press("Shift+Tab");
  await page.keyboard.press("End");
  await page.keyboard.type(" Let's skate.");
  await press(page, "Save and close");
  await page.getByText("Draft saved on this computer.").first().waitFor();
  expect(filesWith("skate", path.join(profile, "Tamwick"))).toEqual([]);

  choose("It’s mine"); // answers whether it was his
  await pairInWindow(page, server);
  await expect // while he is asked, the window takes no keys
    .poll(() => page.keyboard.press("Escape").then(() => dialog.count()))
    .toBe(0);
  await page.getByLabel("Mail folder").selectOption("drafts");
  await rowOf(page, "The lake").click();
  await dialog.getByText("connection.json").waitFor();
  const text = dialog.getByRole("textbox", { name: "Message" });
  expect(await text.inputValue()).toBe("It is frozen. Let's skate.");
});

test("strangers' letters show their words, and that is all", async () => {
  const { folder, open } = await userComputer();
  const server = await trustedServer(folder);
  let reached = 0;
  const listener = createServer((socket) => {
    reached += 1;
    socket.on("error", () => {}).end("HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n");
  }).listen(0, "127.0.0.1");
  onTestFinished(() => void listener.close());
  await once(listener, "listening");
  const host = `127.0.0.1:${(listener.address() as AddressInfo).port}`;
  await fetch(`http://${host}`);
  expect(reached).toBe(1);

  const letters = hostileLetters(host);
  for (const [subject, html_body] of letters) server.mail.receive({ subject, html_body });
  const accents = `e${"\u0301".repeat(60_000)}`;
  server.mail.receive({ subject: accents, from_address: accents }); // in the list, they froze all
  const { page } = await open();
  await pairInWindow(page, server);
  await press(page, "Mail");
  const address = page.url();
  const frame = page.frameLocator('iframe[title="HTML message"]');

  const outcomes = new Map<string, unknown>();
  for (const subject of letters.keys()) {
    await page.getByLabel("Search cached mail").fill(subject);
    await rowOf(page, subject).click();
    const words = frame.getByText("Good words").first();
    const isShown = await words.waitFor().then(
      () => true,
      () => false,
    );
    for (const bait of await frame.locator("text=Press, rect, img[usemap]").all())
      await bait.click({ force: true, timeout: 500 }).catch(() => {}); // out of sight: no bait
    const images = page.getByRole("button", { name: "Show images" });
    if (await images.isVisible()) await images.click();
    await page.waitForTimeout(100); // for what would happen now
    const places = page.frames().map((each) => each.url());
    outcomes.set(subject, { isShown, places, reached });
  }
  const harmless = { isShown: true, places: [address, "about:srcdoc"], reached: 1 };
  expect(outcomes).toEqual(new Map([...letters.keys()].map((subject) => [subject, harmless])));
  expect(page.context().pages()).toHaveLength(1);
});
