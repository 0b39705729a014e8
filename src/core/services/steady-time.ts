// The clock for what waits while the application runs. The time of day won't do: it jumps when
// somebody sets it right, and a pause of a minute would last for hours.

import os from "node:os";

/** In ms. Nobody sets it, and it goes on while the computer sleeps. */
export const steadyTime = (): number => os.uptime() * 1_000;
