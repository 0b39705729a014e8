// @vitest-environment jsdom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { TextArea, TextLine } from "./text-area";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test.each([
  ["several lines", TextArea],
  ["one line", TextLine],
])("a field of %s never holds a letter that would hold up the window", async (_, Field) => {
  const place = document.body.appendChild(document.createElement("div"));
  await act(async () =>
    createRoot(place).render(<Field value={`a${"\u0301".repeat(32_000)}!`} onChange={() => {}} />),
  );
  const { value } = place.firstChild as HTMLInputElement;
  expect(value).toBe(`a${"\u0301".repeat(20)}!`);
});

test("a new value leaves the field’s own content alone: browsers then undo letter by letter", async () => {
  const place = document.body.appendChild(document.createElement("div"));
  const root = createRoot(place);
  for (const value of ["a", "ab"])
    await act(async () => root.render(<TextArea value={value} onChange={() => {}} />));
  const field = place.firstChild as HTMLTextAreaElement;
  expect([field.value, field.textContent]).toEqual(["ab", "a"]);
});
