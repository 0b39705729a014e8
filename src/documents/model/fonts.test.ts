import { createHash } from "node:crypto";
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { documentFontFamily } from "./font-family";
import { officeFontCss, officeFontFiles } from "./font-files";
import { ligatureCss, ligatureFromCss, ligatureValues } from "./ligatures";

test("the font files are the ones that are named", () => {
  for (const { file, bytes, sha256 } of officeFontFiles) {
    const font = readFileSync(`assets/fonts/liberation-2.1.5/${file}`);
    expect([font.length, createHash("sha256").update(font).digest("hex")]).toEqual([bytes, sha256]);
  }
});

test("each file is one face", () => {
  const faces = officeFontCss("/f/").split("\n");
  expect(faces).toHaveLength(12);
  expect(faces[3]).toBe(
    '@font-face{font-family:"Tamwick Liberation Serif";src:url("/f/LiberationSerif-BoldItalic.ttf") format("truetype");font-weight:700;font-style:italic;font-display:block}',
  );
});

test.each([
  ["CALIBRI", '"CALIBRI","Carlito","Tamwick Liberation Sans",sans-serif'],
  ["Courier New", '"Courier New","Tamwick Liberation Mono",monospace'],
  ["", '"Arial","Tamwick Liberation Sans",sans-serif'],
  ['My "Font"', '"My \\"Font\\""'],
])("the family of %j", (name, css) => {
  expect(documentFontFamily(name)).toBe(css);
});

test("ligature settings as style sheets say them, and back", () => {
  expect(ligatureCss("historicalDiscretional")).toBe(
    "no-common-ligatures discretionary-ligatures historical-ligatures no-contextual",
  );
  expect(ligatureCss("all")).not.toContain("no-");
  expect(ligatureCss(null)).toBeUndefined();
  expect(() => ligatureCss("contextualStandard")).toThrow("Unsupported Word ligature setting.");
  for (const setting of ligatureValues)
    expect(ligatureFromCss(ligatureCss(setting)!)).toBe(setting);
});
