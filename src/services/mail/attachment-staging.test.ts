import { expect, test } from "vitest";
import { AttachmentStaging } from "./attachment-staging";

const account = { key: "a", generation: 1 };
const file = (size: number, name = "a.bin") => ({ name, bytes: new Uint8Array(size) });
const mebibyte = 1024 * 1024;

test("files wait for their letter, and only for that of their account", () => {
  const staging = new AttachmentStaging();
  const [staged] = staging.stage([{ name: "ä.txt", bytes: Buffer.from("Soup") }], account);
  const { id, ...view } = staged!;
  expect(view).toEqual({ name: "ä.txt", size: 4 });
  expect(staging.get(id, account)).toEqual({ id, ...view, data: "U291cA==" });
  expect(staging.get(id, { ...account, generation: 2 })).toBeUndefined();
  staging.bind(account);
  expect(staging.size).toBe(1);
  staging.bind({ ...account, generation: 2 });
  expect([staging.size, staging.encodedBytes]).toEqual([0, 0]);
  expect(staging.get(id, account)).toBeUndefined();
});

test("twenty files may wait, until some are released", () => {
  const staging = new AttachmentStaging();
  const pick = () => staging.stage(Array(5).fill(file(1)), account);
  const [first] = [pick(), pick(), pick(), pick()].flat();
  expect(() => staging.stage([file(1)], account)).toThrow("Save or close the current draft");
  staging.release([first!.id, "unknown"], account);
  staging.stage([file(1)], account);
  expect([staging.size, staging.encodedBytes]).toEqual([20, 80]);
});

test.each([
  ["six files", Array(6).fill(file(1)), /up to five/],
  ["a folder in its name", [file(1, "a/b")], /valid filename/],
  ["a byte too many", [file(5 * mebibyte), file(5 * mebibyte + 1)], /10 MiB/],
])("%s can't be attached", (_, files, message) => {
  const staging = new AttachmentStaging();
  expect(() => staging.stage(files, account)).toThrow(message);
  expect(staging.size).toBe(0);
});
