import { spawnSync } from "node:child_process";
import path from "node:path";
import { buildSync } from "esbuild";
import { afterEach, expect, test, vi } from "vitest";
import { scratchFolder } from "../core/files/testing/scratch-folder";
import { nameTimeZone } from "./time-zone";

afterEach(() => vi.unstubAllEnvs());

const zone = () => Intl.DateTimeFormat().resolvedOptions().timeZone;
vi.stubEnv("TZ", undefined);
const systemZone = zone();

test.each([
  [":/etc/localtime", systemZone],
  ["/usr/share/zoneinfo/Europe/Vienna", "Europe/Vienna"],
  [":Asia/Tokyo", "Asia/Tokyo"], // is understood as it is
])("where TZ is %s, the time is that of %s", (TZ, expected) => {
  vi.stubEnv("TZ", TZ);
  nameTimeZone();
  expect(zone()).toBe(expected);
});

const ownSystemFolder = ["-rm", "sh", "-c", 'mount -t tmpfs none /etc && exec "$@"', "sh"];
const hasOwnSystemFolder = spawnSync("unshare", [...ownSystemFolder, "true"]).status === 0;

test.runIf(hasOwnSystemFolder)("who travels takes the application along", () => {
  const outfile = path.join(scratchFolder(), "travel.mjs");
  const contents = `
    import { rmSync, symlinkSync } from "node:fs";
    import { nameTimeZone } from "./time-zone";
    const zones = ["Europe/Vienna", "Asia/Tokyo"].map((zone) => {
      rmSync("/etc/localtime", { force: true });
      symlinkSync("/usr/share/zoneinfo/" + zone, "/etc/localtime");
      nameTimeZone();
      return new Date(0).getHours();
    });
    console.log(zones.join());`;
  const stdin = { contents, resolveDir: import.meta.dirname };
  buildSync({ stdin, outfile, bundle: true, platform: "node", format: "esm" });
  const { TZ: _, ...env } = process.env;
  const travel = [...ownSystemFolder, process.execPath, outfile];
  expect(spawnSync("unshare", travel, { env, encoding: "utf8" }).stdout).toBe("1,9\n");
});
