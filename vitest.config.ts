import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    include: ["src/**/*.test.{ts,tsx}"],
    setupFiles: ["src/testing/same-cases.ts"],
    testTimeout: 60_000,
  },
});
