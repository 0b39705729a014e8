// Test processes take their memory in large pages, see `vitest.config.ts`. The programs that they
// start get it as ever: with the variable set, browsers couldn't name their processes.

delete process.env.GLIBC_TUNABLES;
