// Turns a print page into PDF: a hidden page of the browser shows it, lays it out and
// prints it. Nothing of that page is left when this ends, however it ends.

import type { PrintStep } from "../../core/services/printing";
import type { PrintPage, Shell } from "../../shell/shell";
import { checkPrintedPages } from "../page/check-printed-pages";
import { browserPdfOptions } from "../page/pdf-settings";
import type { PaginationResult, PrintDocument } from "../page/print-document";
import type { JobAddresses } from "./job-addresses";

const longestPagination = 30_000; // ms
const largestPdf = 24; // MiB

type Work = {
  shell: Pick<Shell, "openPrintPage">;
  addresses: JobAddresses;
  signal: AbortSignal;
  trace?: (step: PrintStep) => void;
};

export async function makePdf(output: PrintDocument, work: Work): Promise<Uint8Array> {
  const { shell, addresses, signal } = work;
  signal.throwIfAborted();
  const page = await shell.openPrintPage({
    width: 1040,
    height: 860,
    answerAddresses: addresses.answer,
  });
  const stop = () => void page.close(); // which ends whatever the page is doing
  signal.addEventListener("abort", stop);
  try {
    signal.throwIfAborted();
    const pagination = await inTime(layOut(page, addresses.source, output));
    if (pagination) work.trace?.({ phase: "pagination", ...pagination });
    const pdf = await page.printToPdf(browserPdfOptions(output));
    if (pagination) checkPrintedPages(pdf, pagination);
    if (pdf.length > largestPdf * 1024 * 1024)
      throw new Error(`The PDF exceeds ${largestPdf} MiB. Print a smaller selection.`);
    return pdf;
  } catch (error) {
    signal.throwIfAborted(); // then the failure only says that the page was closed
    throw error;
  } finally {
    signal.removeEventListener("abort", stop);
    await page.close();
  }
}

/** The page is loaded, so each of its pictures has arrived or failed. */
const everythingIsThere = `(async () => {
  await document.fonts.ready;
  if (Array.from(document.images).some((picture) => picture.naturalWidth === 0))
    throw new Error("A picture could not be printed.");
  if (Array.from(document.fonts).some((font) => font.status === "error"))
    throw new Error("A bundled font could not be loaded.");
})()`;

/** A page that is laid out answers nothing meanwhile. */
async function layOut(
  page: PrintPage,
  address: string,
  { paginated }: PrintDocument,
): Promise<PaginationResult | undefined> {
  await page.load(address);
  await page.run(everythingIsThere);
  return paginated ? ((await page.run("tamwickPagination")) as PaginationResult) : undefined;
}

async function inTime<Result>(work: Promise<Result>): Promise<Result> {
  let timer: NodeJS.Timeout | undefined;
  const tooLate = new Promise<never>((_, reject) => {
    const error = new Error("Pagination took too long. Print a smaller document.");
    timer = setTimeout(reject, longestPagination, error);
  });
  try {
    return await Promise.race([work, tooLate]);
  } finally {
    clearTimeout(timer);
  }
}
