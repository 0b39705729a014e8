import { expect, test } from "vitest";
import { scratchFolder } from "../../core/files/testing/scratch-folder";
import { serverForTest } from "../../testing/server/server-for-test";
import { Computer } from "./testing/computer";

const folder = "Tamwick Zezavav";

async function twoComputers() {
  const server = await serverForTest();
  return {
    server,
    one: new Computer(server, scratchFolder()),
    other: new Computer(server, scratchFolder()),
  };
}

test("files and folders reach the other computer", async () => {
  const { server, one, other } = await twoComputers();
  one.write("Notes/a.txt", "a");
  one.makeFolder("Empty/Deep");
  await one.sync();
  expect(server.files.text(`${folder}/Notes/a.txt`)).toBe("a");
  await other.sync();
  expect(other.contents()).toEqual(one.contents());
  other.write("Notes/a.txt", "b");
  other.move("Notes", "Letters");
  await other.sync();
  await one.sync();
  expect(one.contents()).toEqual({
    Empty: null,
    "Empty/Deep": null,
    Letters: null,
    "Letters/a.txt": "b",
  });
  one.trash("Letters/a.txt");
  one.trash("Empty");
  await one.sync();
  await other.sync();
  expect(other.contents()).toEqual({ Letters: null });
});
