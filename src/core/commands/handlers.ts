// A family of commands is a table from name to handler. Its type comes from the
// bridge's map, so that the compiler misses a forgotten command.

import type { Zezavav } from "../app/zezavav";
import { notAvailable } from "../model/not-available";

type Family = Record<string, { payload: unknown; result: unknown }>;

export type Handlers<Commands extends Family> = {
  [Name in keyof Commands]: (
    zezavav: Zezavav,
    payload: Commands[Name]["payload"],
  ) => Commands[Name]["result"] | Promise<Commands[Name]["result"]>;
};

/** Refuses the command when the service it needs is missing. `part` begins the sentence. */
export function needed<Service>(service: Service | undefined, part: string): Service {
  if (service === undefined) throw new Error(notAvailable(part));
  return service;
}
