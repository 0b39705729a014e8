// @vitest-environment jsdom
import { expect, test } from "vitest";
import { documentOf, paragraph, text } from "../../documents/testing/documents";
import { exportedHtml } from "./create-print-document";

test("a change has its own colour, whatever colour another program gave the text", () => {
  const change = { id: 1, author: "Ada", date: "2024-05-31T09:00:00Z" };
  const price = text(
    "55 euro",
    { type: "textStyle", attrs: { color: "#000000" } },
    { type: "insertion", attrs: change },
  );
  document.write(exportedHtml(documentOf(paragraph(price))));
  expect(getComputedStyle(document.querySelector("ins span")!).color).toBe("rgb(22, 112, 71)");
});
