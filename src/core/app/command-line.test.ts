import { expect, test } from "vitest";
import { readCommandLine } from "./command-line";

test.each([
  [["--tamwick-open", "/a.txt", "--tamwick-open", "/b.txt"], { file: "/a.txt" }],
  [["--tamwick-open"], {}],
  [["--tamwick-profile=one", "--tamwick-profile=two"], { profile: "one" }],
  [["/a.txt", "--other"], {}],
])("%j means %j", (args, meaning) => {
  expect(readCommandLine(args)).toEqual(meaning);
});
