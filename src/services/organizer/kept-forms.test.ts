import { readFileSync, readdirSync } from "node:fs";
import path from "node:path";
import { expect, test } from "vitest";
import type { FormInWork } from "../../core/model/organizer";
import { serverForTest } from "../../testing/server/server-for-test";
import { computerForTest } from "./testing/computer-for-test";

const form: FormInWork = {
  kind: "contacts",
  shown: { id: "", name: "" },
  item: { id: "", name: "Ada Winter" },
  times: {},
  place: 0,
};

test.each([false, true])(
  "what is being written waits for the next start, with an account: %s",
  async (isPaired) => {
    const office = computerForTest(await serverForTest(), { isPaired });
    await office.store.keepForm("contacts", form);
    const { dataDirectory } = office.folders;
    const [file] = readdirSync(dataDirectory).filter((name) => name.includes("form-contacts"));
    const text = readFileSync(path.join(dataDirectory, file!), "utf8");
    expect(text.includes("Ada")).toBe(!isPaired);
    office.restart();
    expect(await office.store.keptForm("contacts")).toEqual(form);
    expect(await office.store.keptForm("tasks")).toBeNull();
    await office.store.keepForm("contacts", null);
    expect(await office.store.keptForm("contacts")).toBeNull();
  },
);

test("a form waits for its own account, and no other gets it", async () => {
  const office = computerForTest(await serverForTest());
  const { connection, store } = office;
  const { mediaClient } = connection;
  await store.keepForm("contacts", form);
  office.pair();
  expect(await store.keptForm("contacts")).toBeNull();
  await store.keepForm("contacts", { ...form, item: { id: "", name: "Bert" } });
  Object.assign(connection, { mediaClient });
  expect(await store.keptForm("contacts")).toEqual(form);
});

test("a form that was begun before its account was unlocked doesn't return once it is saved", async () => {
  const office = computerForTest(await serverForTest(), { isPaired: false });
  await office.store.keepForm("contacts", form);
  office.pair();
  await office.store.keepForm("contacts", null);
  office.pair(false);
  expect(await office.store.keptForm("contacts")).toBeNull();
});

test("nobody is asked for a refused password at each pause of the typing", async () => {
  const office = computerForTest(await serverForTest());
  office.vault.isLocked = true;
  await expect(office.store.keepForm("contacts", form)).rejects.toThrow("Unlock");
  await expect(office.store.keepForm("contacts", form)).rejects.toThrow("Unlock");
  expect(office.vault.asked).toBe(1);
});
