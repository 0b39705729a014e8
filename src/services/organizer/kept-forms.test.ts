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

test("nobody is asked for a refused password at each pause of the typing", async () => {
  const office = computerForTest(await serverForTest());
  office.vault.isLocked = true;
  await expect(office.store.keepForm("contacts", form)).rejects.toThrow("Unlock");
  await expect(office.store.keepForm("contacts", form)).rejects.toThrow("Unlock");
  expect(office.vault.asked).toBe(1);
});
