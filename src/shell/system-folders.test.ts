import { expect, test } from "vitest";
import { dataFolder } from "./system-folders";

// Starting there once never came to an end.
test.runIf(process.platform === "linux")("a place that takes no folders is refused", () => {
  expect(() => dataFolder("", "/proc/Letters/data")).toThrow(
    "“/proc/Letters/data” can’t be opened",
  );
});
