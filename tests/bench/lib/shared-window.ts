// In a trial, the parts of a benchmark share their first window: starting another would take longer
// than all the rest.

import { isTrial } from "../../lib/trial";

type OpenedWindow = { end(): Promise<void> };

const shared: OpenedWindow[] = [];

/** `open` itself, but in a trial all get what it gave the first. */
export function sharedInTrial<Args extends unknown[], Opened extends OpenedWindow>(
  open: (...args: Args) => Promise<Opened>,
): (...args: Args) => Promise<Opened> {
  if (!isTrial) return open;
  let first: Promise<Opened> | undefined;
  return (...args) => (first ??= open(...args).then(share));
}

function share<Opened extends OpenedWindow>(opened: Opened): Opened {
  shared.push(opened);
  return { ...opened, end: async () => {} };
}

/** Ends the script, and first what its parts have shared. */
export async function endBenchmark(): Promise<never> {
  await Promise.all(shared.map(({ end }) => end()));
  process.exit();
}
