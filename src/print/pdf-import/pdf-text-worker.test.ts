import { spawnSync } from "node:child_process";
import { expect, test } from "vitest";
import { program } from "../../testing/open-application";
import { ownLimits } from "./own-limits";
import { smallPdf } from "./testing/small-pdf";
import { profileSwitch, workerSwitch } from "./worker-switches";

const startWorker = (...args: string[]) =>
  spawnSync(process.execPath, [program, workerSwitch, ...args], { input: smallPdf() });

test.runIf(process.platform === "linux")("nothing is read without limits", () => {
  const { status, stdout } = startWorker(`${profileSwitch}/tmp`);
  const answer = { ok: false, code: "PDF_UNAVAILABLE", inputBytes: 0, inputView: false };
  expect([status, stdout.toString()]).toEqual([1, JSON.stringify(answer)]);
});

test("without a folder of its own the program only ends", () => {
  for (const args of [[], [`${profileSwitch}here`]])
    expect(startWorker(...args)).toMatchObject({ status: 1, stdout: Buffer.alloc(0) });
});

const scope = "/user.slice/user-7.slice/tamwick-pdf-1.scope";
const limits = { "memory.max": "268435456\n", "memory.swap.max": "0\n", "pids.max": "128\n" };

test.each([
  ["all is as it was asked for", scope, limits, true],
  ["more memory", scope, { ...limits, "memory.max": "max\n" }, false],
  ["no limit of tasks", scope, { ...limits, "pids.max": undefined }, false],
  ["another group", "/user.slice/tamwick-pdf-1.scope/other.scope", limits, false],
  ["a group of the system", "/system.slice/tamwick-pdf-1.scope", limits, false],
])("limits are checked: %s", (_, group, files, hold) => {
  const system = new Map([["/proc/self/cgroup", `4:memory:/\n0::${group}\n`]]);
  for (const [name, content] of Object.entries(files))
    if (content) system.set(`/sys/fs/cgroup${group}/${name}`, content);
  const check = () =>
    ownLimits((file) => {
      const content = system.get(file);
      if (content === undefined) throw new Error("ENOENT");
      return content;
    }, "linux");
  if (!hold) expect(check).toThrow("local process memory limiter");
  else
    expect(check()?.report()).toEqual({
      "memory.max": "268435456",
      "memory.swap.max": "0",
      "pids.max": "128",
    });
});
