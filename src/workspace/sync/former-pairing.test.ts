// A new pairing remembers what an earlier one had, until nothing waits any more.

import { expect, onTestFinished, test } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { serverForTest } from "../../testing/server/server-for-test";
import type { TestServer } from "../../testing/server/test-server";
import { Computer } from "./testing/computer";

const folder = "Tamwick Zezavav";

test.each([
  { where: "here", rename: (one: Computer) => one.move("letter.txt", "to Ann.txt") },
  {
    where: "on the server",
    rename: (_: Computer, { files }: TestServer) =>
      files.move(`${folder}/letter.txt`, `${folder}/to Ann.txt`),
  },
])("a name that a file had before it was renamed $where is free again", async ({ rename }) => {
  const server = await serverForTest();
  const one = new Computer(server, scratchFolder());
  onTestFinished(() => one.close());
  for (const name of ["letter.txt", "open.txt"]) one.write(name, "from a template");
  await one.sync();
  server.pairing.disconnect(one.deviceId);
  one.unpair();
  await rename(one, server);
  server.files.move(`${folder}/open.txt`, `${folder}/opened.txt`);
  one.pairAgain(server);
  one.open("open.txt");
  expect((await one.sync()).issues).toHaveLength(1); // that one waits
  one.write("letter.txt", "from a template");
  for (let cycle = 0; cycle < 2; cycle += 1) expect((await one.sync()).news).toEqual([]);
  expect(Object.keys(one.contents())).toEqual(["letter.txt", "open.txt", "to Ann.txt"]);
  expect(server.files.text(`${folder}/letter.txt`)).toBe("from a template");
});

test("who pairs a shared computer again finds his file, not a colleague’s of the same name", async () => {
  const server = await serverForTest();
  const plan = `${folder}/Plan.txt`;
  const nobody = server.files.backup();
  const accounts = ["Ann’s", "Ben’s"].map((text) => {
    nobody();
    server.files.save(plan, text);
    return { text, open: server.files.backup() };
  });
  const one = new Computer(server, scratchFolder());
  onTestFinished(() => one.close());
  for (const { text, open } of [...accounts, ...accounts]) {
    one.unpair();
    open();
    one.pairAgain(server);
    for (let cycle = 0; cycle < 2; cycle += 1) await one.sync();
    expect([one.contents(), server.files.text(plan)]).toEqual([{ "Plan.txt": text }, text]);
  }
});
