// A family of commands is a table from name to handler. Its type comes from the
// bridge's map, so that the compiler misses a forgotten command.

import type { Zezavav } from "../app/zezavav";

type Family = Record<string, { payload: unknown; result: unknown }>;

export type Handlers<Commands extends Family> = {
  [Name in keyof Commands]: (
    zezavav: Zezavav,
    payload: Commands[Name]["payload"],
  ) => Commands[Name]["result"] | Promise<Commands[Name]["result"]>;
};
