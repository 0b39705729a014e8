import { mkdirSync, writeFileSync } from "node:fs";
import path from "node:path";
import { expect, test } from "vitest";
import type { Services } from "../services/services";
import { fake, testZezavav } from "../testing/test-zezavav";
import { handleAppProtocol } from "./private-addresses";

function pages() {
  const { folder, shell } = testZezavav();
  const pagesFolder = path.join(folder, "pages");
  mkdirSync(path.join(pagesFolder, "assets"), { recursive: true });
  writeFileSync(path.join(pagesFolder, "index.html"), "<!doctype html>");
  writeFileSync(path.join(folder, "secret.txt"), "secret");
  const photo = { status: 200, body: "photo" };
  const services = fake<Services>({ contentLibrary: fake({ response: async () => photo }) });
  shell.answerAddresses(handleAppProtocol(services, pagesFolder));
  return shell;
}

test("a page comes with its type and a policy that lets nothing else in", async () => {
  expect(await pages().fetch("tamwick://zezavav/index.html")).toMatchObject({
    status: 200,
    headers: {
      "Content-Type": "text/html",
      "Content-Security-Policy": expect.stringContaining("default-src 'none'; script-src 'self';"),
      "Permissions-Policy": expect.stringContaining("camera=()"),
    },
  });
});

test.each([
  ["tamwick://zezavav/..%2fsecret.txt", "GET", 404],
  ["tamwick://zezavav/%2e%2e/secret.txt", "GET", 404],
  ["tamwick://zezavav/%", "GET", 404],
  ["tamwick://zezavav/assets", "GET", 404],
  ["tamwick://zezavav/index.html", "POST", 404],
  ["tamwick://print/index.html", "GET", 404],
  ["tamwick://print/photo/1", "GET", 404], // the host counts before the route
  ["tamwick://zezavav/photo/1", "GET", 200],
])("%s by %s answers %i", async (address, method, status) => {
  expect(await pages().fetch(address, { method })).toMatchObject({ status });
});
