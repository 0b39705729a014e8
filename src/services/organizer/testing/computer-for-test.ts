import { onTestFinished } from "vitest";
import { scratchFolder } from "../../../core/files/testing/scratch-folder";
import { OrganizerComputer } from "./organizer-computer";

type Parameters = ConstructorParameters<typeof OrganizerComputer>;

/** Ends with the test. What the organizer has not written by then would else outlast its disk. */
export function computerForTest(
  server: Parameters[0],
  options?: Parameters[2],
  folder = scratchFolder(),
): OrganizerComputer {
  const computer = new OrganizerComputer(server, folder, options);
  onTestFinished(() => computer.store.close());
  return computer;
}
