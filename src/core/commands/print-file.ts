// Printing an open file: as a preview in a window of its own, as a PDF file or on paper.

import path from "node:path";
import type { Zezavav } from "../app/zezavav";
import type { ExportCommands, PrintResult } from "../bridge/commands";
import type { PrintJob } from "../services/printing";
import { proposedCopy } from "./converted-copy";
import { kindFolder } from "./save-file";

const mostPrintJobs = 2;

export async function printFile(
  zezavav: Zezavav,
  { id, model, mode, options = {} }: ExportCommands["print"]["payload"],
): Promise<PrintResult> {
  zezavav.store.validate(id, model);
  if (!["preview", "pdf", "print"].includes(mode))
    throw new Error("Choose Print preview, Print or Export PDF.");
  const { prepareNativePrint } = zezavav.services.printing;
  const { printJobs, store, window } = zezavav;
  if (printJobs.size >= mostPrintJobs)
    throw new Error("Close a print preview before opening another.");

  const slot = crypto.randomUUID();
  printJobs.set(slot, undefined);
  let job: PrintJob | undefined;
  let isPreviewOpen = false;
  try {
    const session = store.session(id);
    job = await prepareNativePrint(
      model,
      {
        sheetIndex: 0,
        range: "",
        ...options,
        title: session.name,
        copySources: store.copySources(id),
      },
      () => printJobs.delete(slot),
    );
    printJobs.set(slot, job);
    const pdf = session.path
      ? path.join(path.dirname(session.path), `${path.parse(session.path).name}.pdf`)
      : proposedCopy(zezavav, id, kindFolder(model), "pdf");
    if (mode === "pdf") return (await job.exportPdf(window, pdf)) ?? null;
    if (mode === "print") return await job.print(window);
    const preview = await job.showPreview(window, pdf);
    isPreviewOpen = true;
    return preview;
  } finally {
    // A preview keeps its place until its window closes.
    if (!isPreviewOpen) {
      printJobs.delete(slot);
      await job?.close();
    }
  }
}
