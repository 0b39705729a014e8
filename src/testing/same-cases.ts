// Tests over random cases try the same ones each time, so that a failure speaks of the
// change that was made. TAMWICK_SEED=1 tries others, and any other number still others.

import fc from "fast-check";

fc.configureGlobal({ seed: Number(process.env.TAMWICK_SEED ?? 20_261_230) });
