import { expect, test } from "vitest";
import { atTheLimits, everything } from "../../documents/testing/documents";
import { readDocumentFormat, writeDocumentFormat } from "./document-formats";

test.each(Object.entries({ everything, ...atTheLimits }))("flat %s", async (_, model) => {
  const bytes = await writeDocumentFormat(model, "flatopc");
  expect(readDocumentFormat(bytes, "xml").model).toEqual(model);
});
