import { execFileSync } from "node:child_process";
import { afterEach, expect, test, vi } from "vitest";
import { letProgramsReadUtf8 } from "./utf8-programs";

afterEach(() => vi.unstubAllEnvs());

test.each([
  ["C", "C"],
  ["de_XX.UTF-8", "de_XX.UTF-8"], // nowhere installed
])("programs read UTF-8 where the language is %s, and speak it", (LC_ALL, LANGUAGE) => {
  vi.stubEnv("LC_ALL", LC_ALL);
  vi.stubEnv("LANGUAGE", "");
  letProgramsReadUtf8();
  expect(execFileSync("locale", ["charmap"], { encoding: "utf8" })).toBe("UTF-8\n");
  expect(process.env.LANGUAGE).toBe(LANGUAGE);
});
