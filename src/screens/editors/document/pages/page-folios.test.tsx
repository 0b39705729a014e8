// @vitest-environment jsdom
import { expect, test } from "vitest";
import { documentLayout } from "../../../../documents/model/layout";
import { documentOf, paragraph } from "../../../../documents/testing/documents";
import { openScreen } from "../testing/document-screen";

test("a document with page numbers can be closed", async () => {
  const layout = documentLayout({ pageNumbers: true });
  const { close } = await openScreen({ ...documentOf(paragraph("text")), layout });
  expect(document.querySelector("[aria-label='Page numbers']")).not.toBeNull();
  await close();
});
