import { execFileSync } from "node:child_process";
import { afterEach, expect, test, vi } from "vitest";
import { formatLanguage } from "../core/model/user-language";
import { letProgramsReadUtf8 } from "./utf8-programs";

afterEach(() => vi.unstubAllEnvs());

test.each([
  ["C", "C"],
  ["de_XX.UTF-8", "de_XX.UTF-8"], // nowhere installed
])("programs read UTF-8 where the language is %s, and speak it", async (LC_ALL, LANGUAGE) => {
  vi.stubEnv("LC_ALL", LC_ALL);
  vi.stubEnv("LANGUAGE", "");
  vi.stubEnv("LC_NUMERIC", "fr_CH.UTF-8");
  const languages = () => [formatLanguage(process.env), formatLanguage(process.env, "LC_NUMERIC")];
  const before = languages();
  await letProgramsReadUtf8();
  expect(execFileSync("locale", ["charmap"], { encoding: "utf8" })).toBe("UTF-8\n");
  expect(process.env.LANGUAGE).toBe(LANGUAGE);
  expect(languages()).toEqual(before);
});
