import { expect, test, vi } from "vitest";
import { documentOf, paragraph } from "../../documents/testing/documents";
import { createPrintDocument } from "../page/create-print-document";
import { makePdf } from "./make-pdf";

test("a page that never answers is given up", async () => {
  vi.useFakeTimers();
  const never = () => new Promise<never>(() => {});
  const page = { load: async () => {}, run: never, printToPdf: never, close: async () => {} };
  const pdf = makePdf(createPrintDocument(documentOf(paragraph("Dear Ada,"))), {
    shell: { openPrintPage: async () => page },
    addresses: { source: "", answer: never } as never,
    signal: new AbortController().signal,
  });
  const refused = expect(pdf).rejects.toThrow("Pagination took too long.");
  await vi.advanceTimersByTimeAsync(30_000);
  await refused;
  vi.useRealTimers();
});
