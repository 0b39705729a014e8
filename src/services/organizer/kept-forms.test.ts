import { readFileSync, readdirSync } from "node:fs";
import path from "node:path";
import { expect, test } from "vitest";
import type { FormInWork } from "../../core/model/organizer";
import { serverForTest } from "../../testing/server/server-for-test";
import { computerForTest } from "./testing/computer-for-test";

async function office(isPaired = true) {
  const computer = computerForTest(await serverForTest(), { isPaired });
  const { account } = await computer.store.view("contacts");
  const item = { id: "", name: "Ada Winter" };
  const form: FormInWork = { kind: "contacts", shown: item, item, times: {}, place: 0, account };
  return { computer, account, form };
}

test.each([false, true])(
  "what is being written waits for the next start, with an account: %s",
  async (isPaired) => {
    const { computer, account, form } = await office(isPaired);
    await computer.store.keepForm("contacts", account, form);
    const { dataDirectory } = computer.folders;
    const [file] = readdirSync(dataDirectory).filter((name) => name.includes("form-contacts"));
    const text = readFileSync(path.join(dataDirectory, file!), "utf8");
    expect(text.includes("Ada")).toBe(!isPaired);
    computer.restart();
    const { store } = computer;
    expect(await store.keptForm("contacts")).toEqual(form);
    expect(await store.keptForm("tasks")).toBeNull();
    await store.keepForm("contacts", account, null);
    expect(await store.keptForm("contacts")).toBeNull();
  },
);

test("a form waits for its own account, and for whoever says after the next pairing that it was his", async () => {
  const { computer, account, form } = await office();
  const { store } = computer;
  await store.sync();
  computer.pair(false);
  await store.keepForm("contacts", account, form);
  expect(await store.keptForm("contacts")).toBeNull();
  computer.pair();
  expect(await store.keptForm("contacts")).toBeNull();
  const { account: next } = await store.view("contacts");
  await store.keepForm("contacts", next, { ...form, item: { id: "", name: "Ben" } });
  const [work] = await store.unsentWork();
  await work!.takeOver();
  expect(await store.unsentWork()).toEqual([]);
  expect(await store.keptForm("contacts")).toMatchObject({ item: { name: "Ben" } });
  await store.keepForm("contacts", next, null);
  computer.pair(); // before anybody has seen the other one
  for (const work of await store.unsentWork()) await work.takeOver();
  expect(await store.keptForm("contacts")).toMatchObject({ item: { name: "Ada Winter" } });
  expect(await store.unsentWork()).toEqual([]);
});
