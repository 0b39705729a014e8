// Long days of two computers that plan and write; on every other one they have no account, and share
// only their files. Prints what happened on those that don't end in agreement. `SERIES=200 npm run compare -- organizer` begins at day 200, `DAYS=quiet` plays
// days on which nothing breaks.

import { playOffice } from "../../src/services/organizer/testing/random-office";
import { startServer } from "../../src/testing/server/test-server";
import { amount } from "../lib/trial";

const first = Number(process.env.SERIES ?? 1);
const count = Number(process.env.COUNT ?? amount(100));
const steps = Number(process.env.STEPS ?? 100);

let failed = 0;
for (let seed = first; seed < first + count; seed += 1) {
  const happened: string[] = [];
  const server = await startServer();
  try {
    await playOffice(server, seed, {
      steps,
      sharesFiles: seed % 2 === 0,
      isQuiet: process.env.DAYS === "quiet",
      onStep: (step) => happened.push(step),
    });
    await server.close();
  } catch (error) {
    await server.close().catch(() => {}); // what went wrong is told already
    failed += 1;
    console.log(`\nDay ${seed}: ${(error as Error).message}\n  ${happened.join("\n  ")}`);
  }
}
console.log(`${count - failed} of ${count} days ended in agreement.`);
process.exitCode = failed ? 1 : 0;
