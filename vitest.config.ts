import { defineConfig } from "vitest/config";

/** Programs in other languages are imported as their text, as the build does it. */
const textFiles = {
  name: "text-files",
  enforce: "pre" as const,
  transform: (code: string, id: string) =>
    /\.(py|cs)$/.test(id) ? `export default ${JSON.stringify(code)}` : undefined,
};

export default defineConfig({
  plugins: [textFiles],
  test: {
    maxWorkers: 3,
    include: ["src/**/*.test.{ts,tsx}"],
    setupFiles: [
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
