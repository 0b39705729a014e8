import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { build } from "esbuild";
import { claimInstance, type Instance } from "./single-instance";

// Longer than the name of a socket may be.
const deepFolder = path.join("a folder whose name is long ".repeat(3), "and another ".repeat(5));
let scratch: string;
let folder: string;
const held: Instance[] = [];

beforeEach(() => {
  scratch = mkdtempSync(path.join(tmpdir(), "single-instance-"));
  folder = path.join(scratch, deepFolder);
});
afterEach(() => {
  for (const instance of held.splice(0)) instance.release();
  rmSync(scratch, { recursive: true, force: true });
});

async function claim(record: unknown, onRecord: (record: unknown) => void = () => {}) {
  const claimed = await claimInstance(folder, record, onRecord);
  if (claimed !== "second") held.push(claimed);
  return claimed === "second" ? "second" : "first";
}

test("hands the record of a later start to the first instance", async () => {
  const records: unknown[] = [];
  expect(await claim({}, (record) => records.push(record))).toBe("first");
  const file = `/home/zoë/${"long ".repeat(20_000)}.txt`;
  expect(await claim({ file })).toBe("second");
  expect(records).toEqual([{ file }]);
});

test("a start while the first instance ends takes its place", async () => {
  const records: unknown[] = [];
  const first = await claimInstance(folder, {}, (record) => records.push(record));
  if (first === "second") throw new Error("The folder is new.");
  first.endHandovers();
  const next = claim({ file: "note.txt" });
  await new Promise((resolve) => setTimeout(resolve, 100));
  first.release();
  expect(await next).toBe("first");
  expect(records).toEqual([]);
});

test("lets exactly one of many simultaneous starts be the first", async () => {
  const records: unknown[] = [];
  const roles = await Promise.all([1, 2, 3, 4, 5, 6].map((n) => claim(n, (r) => records.push(r))));
  expect(roles.filter((role) => role === "first")).toHaveLength(1);
  expect(records).toHaveLength(5);
});

test("starts after an instance that was killed", async () => {
  const program = path.join(scratch, "holder.mjs");
  await build({
    stdin: {
      contents: `import { claimInstance } from "./single-instance";
        await claimInstance(${JSON.stringify(folder)}, {}, () => {});
        console.log("holds it");`,
      resolveDir: import.meta.dirname,
    },
    outfile: program,
    bundle: true,
    platform: "node",
    format: "esm",
  });
  const holder = spawn(process.execPath, [program], { stdio: ["ignore", "pipe", "inherit"] });
  await once(holder.stdout, "data");
  expect(await claim({})).toBe("second");
  holder.kill("SIGKILL");
  expect(await claim({})).toBe("first");
});
