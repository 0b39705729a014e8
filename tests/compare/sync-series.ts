// Long random series of everyday actions on two computers that sync: all must end in
// agreement, with every text still somewhere. In every third one, people also write contacts on
// both. Then come some days of shared work, of which it is known exactly how they end. `SERIES=17 npm run compare -- sync` plays one of them and
// tells each step.

import { OrganizerComputer } from "../../src/services/organizer/testing/organizer-computer";
import { startServer } from "../../src/testing/server/test-server";
import { playSeries, type Alongside } from "../../src/workspace/sync/testing/random-series";
import { playSharedWork } from "../../src/workspace/sync/testing/shared-work";
import { amount } from "../lib/trial";

const chosen = process.env.SERIES;
const first = Number(chosen ?? 1);
const count = Number(process.env.COUNT ?? (chosen ? 1 : amount(400)));

const server = await startServer();
let failed = 0;
for (let seed = first; seed < first + count; seed += 1) {
  const onStep = count === 1 ? (step: string) => console.log(`  ${step}`) : undefined;
  const kind = {
    hasFaults: seed % 2 === 0,
    hasInterruptions: seed % 8 > 4,
    isOlder: seed % 11 === 0,
    hasRules: seed % 7 === 0,
    hasTabs: seed % 3 === 0,
    hasOthers: seed % 4 === 1,
    hasPairings: seed % 5 === 0,
    hasFileManager: seed % 4 > 1,
    ...(seed % 3 === 2 && { alongside: organizers() }),
  };
  try {
    await playSeries(server, seed, { actions: 10 + (seed % 5) * 10, ...kind, onStep });
    await playSharedWork(server, seed, { days: 3, onStep });
  } catch (error) {
    console.log(`Series ${seed}: ${(error as Error).message}`);
    failed += 1;
  }
}
console.log(`${count - failed} of ${count} series ended in agreement.`);
process.exitCode = failed ? 1 : 0;
await server.close();

/** Without an account. What is written on one computer is on the screens of both. */
function organizers() {
  const written: string[] = [];
  return (computer: string, folder: string): Alongside => {
    const { store } = new OrganizerComputer(server, folder, { isPaired: false });
    return {
      async act() {
        const name = `Contact ${crypto.randomUUID()}`;
        await store.save("contacts", { name });
        written.push(name);
        return `writes ${name}`;
      },
      sync: () => store.sync(),
      async check() {
        const { items } = await store.view("contacts");
        for (const name of written)
          if (!items.some((item) => item.name === name))
            throw new Error(`${name} is missing on ${computer}`);
      },
      close: () => store.close(),
    };
  };
}
