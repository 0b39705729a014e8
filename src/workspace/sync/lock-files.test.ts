import { expect, test } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { serverForTest } from "../../testing/server/server-for-test";
import { Computer } from "./testing/computer";

async function office() {
  const server = await serverForTest();
  const one = new Computer(server, scratchFolder());
  const two = new Computer(server, scratchFolder());
  return {
    server,
    one,
    two,
    async syncAll() {
      for (const computer of [one, two, one, two])
        expect((await computer.sync()).issues).toEqual([]);
    },
  };
}

const lockFiles = ["Letters/.~lock.r.odt#", "Letters/~$r.docx"];

test("lock files of other programs stay on their computer, and in no folder's way", async () => {
  const { server, one, two, syncAll } = await office();
  one.write("Letters/r.odt", "Dear Ada");
  await syncAll();
  for (const path of lockFiles) one.write(path, "Ada, her computer");
  await syncAll();
  expect(server.files.files()).toHaveLength(1);
  await two.trash("Letters");
  await syncAll();
  expect(one.contents()).toEqual({});
});
