import { readFileSync } from "node:fs";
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
    const file = path.join(office.folders.dataDirectory, "organizer-form-contacts.json");
    expect(readFileSync(file, "utf8").includes("Ada")).toBe(!isPaired);
    office.restart();
    expect(await office.store.keptForm("contacts")).toEqual(form);
    expect(await office.store.keptForm("tasks")).toBeNull();
    await office.store.keepForm("contacts", null);
    expect(await office.store.keptForm("contacts")).toBeNull();
  },
);

test("a form that is begun before the credential store is unlocked leaves the earlier one", async () => {
  const office = computerForTest(await serverForTest());
  const { connection, store } = office;
  const { mediaClient } = connection;
  await store.keepForm("contacts", form);
  Object.assign(connection, { mediaClient: null, isPairingAwaited: true });
  expect(await store.keptForm("contacts")).toBeNull();
  const next = { ...form, item: { id: "", name: "Bert" } };
  await store.keepForm("contacts", next);
  Object.assign(connection, { mediaClient, isPairingAwaited: false });
  await store.keepForm("contacts", next); // he types on
  expect(await store.keptForm("contacts")).toEqual(next);
  await store.keepForm("contacts", null);
  expect(await store.keptForm("contacts")).toEqual(form);
});

test("nobody is asked for a refused password at each pause of the typing", async () => {
  const office = computerForTest(await serverForTest());
  office.vault.isLocked = true;
  await expect(office.store.keepForm("contacts", form)).rejects.toThrow("Unlock");
  await expect(office.store.keepForm("contacts", form)).rejects.toThrow("Unlock");
  expect(office.vault.asked).toBe(1);
});
