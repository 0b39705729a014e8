// The connection dialog in the real window, against a server with a certificate of its own.

import { readdirSync, readFileSync } from "node:fs";
import path from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { provideCredentialStore } from "../../shell/testing/credential-store";
import { provideDisplay } from "../../shell/testing/display";
import { openApplication } from "../../testing/open-application";
import { serverForTest } from "../../testing/server/server-for-test";

// The application is opened three times on one profile, and each launch builds on what the one
// before left there. The steps therefore can't be reordered or split into separate tests.
test("pairs, syncs, outlasts a locked credential store, and disconnects", async () => {
  const folder = scratchFolder();
  const display = await provideDisplay();
  onTestFinished(display.end);
  const store = await provideCredentialStore(path.join(folder, "store"));
  onTestFinished(store.end);
  const server = await serverForTest();
  server.files.save("Tamwick Zezavav/Letters/a.txt", "From the web");

  const profile = path.join(folder, "profile");
  async function openDialog(
    environment: NodeJS.ProcessEnv = { NODE_EXTRA_CA_CERTS: server.certificateFile },
  ) {
    // Node reads NODE_EXTRA_CA_CERTS once, when a process starts, so it has to be set before the
    // application is opened. It stays set in the test's own process until the next launch
    // overwrites it.
    Object.assign(process.env, environment);
    const application = await openApplication(profile);
    // Covers a test that fails midway. Applications that are also ended below get a second call,
    // which end has to bear.
    onTestFinished(application.end);
    await application.page.getByRole("button", { name: "Settings & connection" }).click();
    const dialog = application.page.getByRole("dialog");
    return {
      application,
      dialog,
      // Waits until the sentence is visible, and takes the first match because a locator with
      // several would be refused.
      says: (text: string) => dialog.getByText(text).first().waitFor(),
    };
  }

  // This launch goes without the server's certificate file, so pairing has to stop at the
  // certificate.
  const stranger = await openDialog({ NODE_EXTRA_CA_CERTS: "" });
  const { dialog } = stranger;
  await dialog.getByLabel("Trusted HTTPS server address").fill(`${server.origin}/`);
  await dialog.getByLabel("Automatic sync").selectOption("Any network");
  await dialog.getByLabel("One-use pairing code").fill(server.pairing.code());
  await dialog.getByRole("button", { name: "Pair and enable sync" }).click();
  await stranger.says("This computer doesn’t trust your server’s certificate.");
  await stranger.application.end();

  // Address and network aren't filled in again: they have to come back from the first launch,
  // although its pairing failed. Only a new code is needed.
  const first = await openDialog();
  await first.dialog.getByLabel("One-use pairing code").fill(server.pairing.code());
  await first.dialog.getByRole("button", { name: "Pair and enable sync" }).click();
  await first.says("Access: Tamwick Zezavav");
  await first.says("Up to date.");
  // Who has typed the code at the end of the dialog sees it, too.
  const status = first.dialog.locator(".connection-status");
  // The position counts from the top of the viewport, so a value above 0 means that the status
  // isn't scrolled out at the top.
  await expect.poll(async () => (await status.boundingBox())!.y).toBeGreaterThan(0);
  const letter = path.join(profile, "Tamwick/Letters/a.txt");
  expect(readFileSync(letter, "utf8")).toBe("From the web");
  // The test never made this folder on the server, so it must have come from the application.
  expect(server.files.at("Tamwick Zezavav/Documents")).toBeDefined();
  await first.application.end();
  const [token] = [...server.devices.keys()];
  // Read as latin1, each byte becomes one character. A token in plain ASCII would thus be found in
  // binary files too, and no file fails to decode.
  for (const name of readdirSync(profile, { recursive: true, withFileTypes: true }))
    if (name.isFile())
      expect(readFileSync(path.join(name.parentPath, name.name), "latin1")).not.toContain(token!);

  // Locked while no application runs, so that the next launch meets the locked store from its
  // start.
  await store.lock();
  const locked = await openDialog();
  await locked.says("Unlock your operating system credential store to resume sync.");
  await store.unlock();
  // Nothing is clicked after unlocking: the application has to notice by itself.
  await locked.says("Access: Tamwick Zezavav");
  await locked.dialog.getByRole("button", { name: "Remove local pairing" }).click();
  await locked.says("Disconnected. Local files remain available.");
});
