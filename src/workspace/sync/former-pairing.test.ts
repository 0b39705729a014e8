// A new pairing remembers what an earlier one had.

import { expect, onTestFinished, test } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { serverForTest } from "../../testing/server/server-for-test";
import { Computer } from "./testing/computer";

const folder = "Tamwick Zezavav";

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
