import { expect, test } from "vitest";
import {
  parseVbaCompilerArguments,
  projectCompilerConstants,
  validateStandardModuleName,
  validateVbaProjectChanges,
} from "./project-rules";

test.each([
  ["Release = 2 : DebugMode = -1", { release: 2, debugmode: -1 }],
  ["__proto__=1", Object.fromEntries([["__proto__", 1]])],
  [" \t", {}],
])("%j defines %j", (text, constants) => {
  expect(parseVbaCompilerArguments(text)).toEqual(constants);
});

test.each([
  ["Release = 2 :", "Use compiler arguments such as"],
  ["X = 123456", "Use compiler arguments such as"],
  ["X = 1 : x = 2", "Duplicate compiler argument x."],
  ["X = 32768", "compiler constant x"],
  ["Win64 = 1", "compiler constant win64"],
  [" ".repeat(4097), "up to 4,096 characters"],
])("%j is refused: %s", (text, sentence) => {
  expect(() => parseVbaCompilerArguments(text)).toThrow(sentence);
});

test.each([[null], [[]], [new Map()], [{ A: 1, a: 1 }], [{ A: 1.5 }], [{ "1a": 1 }]])(
  "%j holds no compiler constants",
  (constants) => {
    expect(() => projectCompilerConstants(constants)).toThrow("VBA project compiler constant");
  },
);

test("names of standard modules are short, plain and no words of the language", () => {
  expect(validateStandardModuleName("Main_2")).toBe("Main_2");
  for (const name of ["2Main", "_Main", "Zähler", "a".repeat(32), "Select", "OFFICE", ""])
    expect(() => validateStandardModuleName(name), name).toThrow("1–31 letters");
});

const mebibyte = 1024 * 1024;

test.each<[unknown[], string | undefined]>([
  [[{ name: "A", source: "x\t\r\n" }], undefined],
  [[{ operation: "rename", name: "A", newName: "B" }], undefined],
  [[{ operation: "remove", name: "Größe" }], undefined],
  [[], "Use up to 128 VBA module changes"],
  [[null], "Invalid VBA module change."],
  [[{ operation: "move", name: "A" }], "Invalid VBA module change."],
  [[{ name: "A\n", source: "" }], "Invalid VBA module change."],
  [[{ name: "A", newName: "B", source: "" }], "Only a rename"],
  [[{ operation: "add", name: "Select", source: "" }], "1–31 letters"],
  [[{ operation: "remove", name: "A", source: "" }], "cannot also replace source"],
  [[{ name: "A" }], "Use valid VBA source"],
  [[{ name: "A", source: "\f" }], "Use valid VBA source"],
  [[{ name: "A", source: "é".repeat(mebibyte / 4 + 1) }], "Use valid VBA source"],
  [Array(5).fill({ name: "A", source: "x".repeat(mebibyte / 2) }), "exceed 2 MiB"],
])("edits of a project: case %# %s", (changes, sentence) => {
  const validate = () => validateVbaProjectChanges(changes);
  if (sentence) expect(validate).toThrow(sentence);
  else expect(validate).not.toThrow();
});
