// Long random series of everyday actions on two computers that sync. Prints the first steps
// of those that don't end in agreement. `npm run compare -- sync 200` begins at series 200.

import { startServer } from "../../src/testing/server/test-server";
import { playSeries } from "../../src/workspace/sync/testing/random-series";

const first = Number(process.env.SERIES ?? 1);
const count = Number(process.env.COUNT ?? 400);
const actions = process.env.ACTIONS ? Number(process.env.ACTIONS) : undefined;
const onlyPlain = process.env.PLAIN !== undefined;

const server = await startServer();
const failures = new Map<string, number[]>();
for (let seed = first; seed < first + count; seed += 1) {
  const steps: string[] = [];
  try {
    await playSeries(server, seed, {
      actions: actions ?? 6 + (seed % 20),
      hasFaults: !onlyPlain && seed % 2 === 0,
      onStep: (step) => (process.env.SHOW ? console.log(step) : steps.push(step)),
    });
  } catch (error) {
    const message = (error as Error).message;
    const kind = message.slice(0, 100).replace(/\d+/g, "0");
    failures.set(kind, [...(failures.get(kind) ?? []), seed]);
    if (failures.get(kind)!.length === 1 || count === 1)
      console.log(`\nSeries ${seed}: ${message}\n  ${steps.join("\n  ")}`);
  }
}
for (const [kind, seeds] of failures) console.log(seeds.length, kind, seeds.slice(0, 12).join(" "));
const failed = [...failures.values()].flat().length;
console.log(`${count - failed} of ${count} series ended in agreement.`);
process.exitCode = failed ? 1 : 0;
await server.close();
