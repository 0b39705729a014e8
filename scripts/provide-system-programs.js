// Installs the browser and the other programs that the system lacks, where the system
// is Debian or Ubuntu and the user may do that. Otherwise says what to install.

import { spawnSync } from "node:child_process";
import { existsSync, readFileSync, writeFileSync } from "node:fs";

/** Whoever starts without a network shall not wait each time for what is not needed. */
const askedFor = "build/asked-for-packages";

/** With `forTests`, also those that only the tests need. */
export async function provideSystemPrograms({ forTests = false } = {}) {
  const { missingPrograms } = await import("../build/system-programs.js");
  const asked = existsSync(askedFor) ? readFileSync(askedFor, "utf8").split("\n") : [];
  const findMissing = () =>
    missingPrograms({ forTests }).filter(
      (program) => !program.isOptional || !asked.includes(program.package),
    );
  const missing = findMissing();
  if (missing.length === 0) return;

  const packages = missing.map((program) => program.package);
  const asRoot = rootCommand();
  if (asRoot && existsSync("/usr/bin/apt-get")) {
    console.log(`Installing ${packages.join(" and ")}…`);
    // A machine that never asked for packages doesn't know any yet, which is no failure.
    if (!install(asRoot, packages, "ignore") && run([...asRoot, "apt-get", "update"]))
      // One by one, because a system may lack one of them.
      for (const name of packages) install(asRoot, [name]);
  }
  const stillMissing = findMissing();
  try {
    writeFileSync(askedFor, [...asked, ...packages].join("\n"));
  } catch {
    // Where the folder is somebody else's, the next start asks again.
  }
  for (const { advice } of stillMissing) console.error(advice);
  if (stillMissing.some((program) => !program.isOptional)) process.exit(1);
}

/** What to put before a command that only root may run, or nothing if the user may not. */
function rootCommand() {
  if (process.getuid?.() === 0) return [];
  const mayBecomeRoot = spawnSync("sudo", ["-n", "true"], { stdio: "ignore" }).status === 0;
  return mayBecomeRoot ? ["sudo", "-n"] : undefined;
}

function install(asRoot, packages, complaints) {
  const options = ["install", "-y", "--no-install-recommends"];
  return run([...asRoot, "apt-get", ...options, ...packages], complaints);
}

function run([program, ...options], complaints = "inherit") {
  const environment = { ...process.env, DEBIAN_FRONTEND: "noninteractive" };
  const { status } = spawnSync(program, options, {
    stdio: ["ignore", "ignore", complaints],
    env: environment,
  });
  return status === 0;
}
