import fc from "fast-check";
import { expect, test } from "vitest";
import { validateRichDocument } from "../../../documents/model/validate";
import { importWordDocument } from "../../../documents/word/import/import-document";
import { freshParts } from "../../../documents/word/write-document";
import type { VbaHost } from "../../host";
import type { VbaValue } from "../../runtime/values/vba-value";
import { vbaOfficeModel } from "../office-model";
import { plainDocument, plainTexts } from "./testing/plain-document";

// Whatever a macro does to the text, the story is the one that joining strings gives, its
// ranges hold their places, and a saved file has the same text.

type Edit = { from: number; to: number; text: string; format?: [name: string, value: VbaValue] };

const edit = fc.record(
  {
    from: fc.nat(40),
    to: fc.nat(40),
    text: fc
      .array(fc.constantFrom("a", "b ", "\r", "\v", "é", "😀", "\r\n"))
      .map((all) => all.join("")),
    format: fc.constantFrom<[string, VbaValue][]>(
      ["bold", true],
      ["bold", false],
      ["size", 13.2],
      ["color", 255],
    ),
  },
  { requiredKeys: ["from", "to", "text"] },
);

/** Gives the story after the edit. One that would divide an emoji is refused. */
function apply(host: VbaHost, { from, to, text, format }: Edit, story: string): string {
  const last = story.length - 1;
  const [start, end] = [Math.min(from, to, last), Math.min(Math.max(from, to), last)];
  const range = host.call(host.read(host.root("activedocument"), "range"), [start, end]);
  const inserted = format ? story.slice(start, end) : text.replaceAll("\r\n", "\r");
  const result = story.slice(0, start) + inserted + story.slice(end);
  const write = () => {
    if (format) host.write(host.read(range, "font"), ...format);
    else host.write(range, "text", text);
  };
  const isHalf = (part: string) => /\p{Surrogate}/u.test(part);
  if (format && isHalf(inserted)) return story;
  if (isHalf(result)) {
    expect(write).toThrow("surrogate pair");
    return story;
  }
  write();
  expect(host.scalar(range)).toBe(inserted);
  return result;
}

test("random edits", () => {
  fc.assert(
    fc.property(fc.array(edit, { maxLength: 12 }), (edits) => {
      const model = plainDocument("#Heading", "one two", "three\nfour");
      const host = vbaOfficeModel(model);
      const content = host.read(host.root("activedocument"), "content");
      let story = "Heading\rone two\rthree\vfour\r";
      for (const one of edits) {
        story = apply(host, one, story);
        expect(host.scalar(content)).toBe(story);
      }
      const result = validateRichDocument(host.result().model);
      const reopened = importWordDocument(freshParts(result, new Date())).model;
      expect(plainTexts(reopened)).toEqual(plainTexts(result));
    }),
    { numRuns: 150 },
  );
});
