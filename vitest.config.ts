import { availableParallelism, totalmem } from "node:os";
import { defineConfig } from "vitest/config";

/** Programs in other languages are imported as their text, as the build does it. */
const textFiles = {
  name: "text-files",
  enforce: "pre" as const,
  transform: (code: string, id: string) =>
    /\.(py|cs)$/.test(id) ? `export default ${JSON.stringify(code)}` : undefined,
};

/** In GiB. A container may have less than its computer. */
const memory = Math.min(totalmem(), process.constrainedMemory() || Infinity) / 2 ** 30;
const memoryOfWorker = 1.5; // with the windows that its tests open

const tests = "**/*.test.{ts,tsx}";
const withWindows = [`src/screens/${tests}`, `src/shell/${tests}`];

export default defineConfig({
  plugins: [textFiles],
  test: {
    maxWorkers: Math.max(1, Math.min(availableParallelism(), Math.floor(memory / memoryOfWorker))),
    vmMemoryLimit: "500MB", // then another process goes on with the next file
    projects: [
      // Loading the code takes longer than most of its tests, so these share their processes.
      {
        extends: true,
        test: { name: "code", include: [`src/${tests}`], exclude: withWindows, isolate: false },
      },
      // A test may leave something in its window, so each file has one of its own.
      {
        extends: true,
        test: { name: "windows", include: [...withWindows, "tests/*.test.ts"], pool: "vmForks" },
      },
    ],
    // Each core has a test. Threads that clean up or compile beside it cost more than they save.
    execArgv: ["--single-threaded"],
    // Linux hands out large pages of memory sooner than many small ones.
    env: { GLIBC_TUNABLES: "glibc.malloc.hugetlb=1" },
    setupFiles: [
      "src/testing/large-pages.ts",
      "src/testing/same-cases.ts",
      "src/testing/same-language.ts",
      "src/testing/end-of-loading.ts",
    ],
    // Far more than is ever needed, so that a busy machine fails no test.
    testTimeout: 400_000,
    hookTimeout: 120_000,
    expect: { poll: { timeout: 30_000 } },
  },
});
