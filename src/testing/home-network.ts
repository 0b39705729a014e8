// A home network for tests: a program runs in a network namespace of its own, whose one
// private address no other machine sees.

import { spawnSync } from "node:child_process";
import path from "node:path";
import { build } from "esbuild";
import { scratchFolder } from "../core/files/testing/scratch-folder";

const homeAddress = "192.168.77.1";

const connect = [
  "ip link add home type bridge",
  `ip addr add ${homeAddress}/24 dev home`,
  "ip link set home up",
  "ip link set lo up",
].join(" && ");

/** Some containers allow no namespaces: a test that needs one is skipped there. */
export const hasHomeNetwork = run("true").status === 0;

/**
 * Gives what the TypeScript program writes to its standard output. Its one argument is this
 * computer's address in that network.
 */
export async function inHomeNetwork(program: string): Promise<string> {
  const outfile = path.join(scratchFolder(), "program.mjs");
  await build({
    entryPoints: [program],
    outfile,
    bundle: true,
    platform: "node",
    format: "esm",
    // Some bundled packages still ask for `require`.
    banner: {
      js: 'import { createRequire } from "node:module"; const require = createRequire(import.meta.url);',
    },
  });
  const { status, stdout, stderr } = run(`"${process.execPath}" "${outfile}" ${homeAddress}`);
  if (status !== 0) throw new Error(`The program failed: ${stderr}`);
  return stdout;
}

function run(command: string) {
  return spawnSync("unshare", ["-rn", "sh", "-c", `${connect} && ${command}`], {
    encoding: "utf8",
    timeout: 60_000,
  });
}
