// Prints open files: makes the print jobs and lets their previews speak with them.

import { snapshotCopySources } from "../../core/files/copy-destination";
import { previewActions, type PreviewAction } from "../../core/bridge/tamwick";
import type { Printing } from "../../core/services/printing";
import type { Messages } from "../../shell/shell";
import { withPauses } from "../../workbook/files/with-pauses";
import { printDocumentSteps } from "../page/create-print-document";
import { NativePrintJob, type JobPlace } from "./native-print-job";

type PrintingPlace = JobPlace & {
  shell: JobPlace["shell"] & { messages: Pick<Messages, "onRequest"> };
};

export function createPrinting(
  place: PrintingPlace,
): Pick<Printing, "prepareNativePrint" | "close"> {
  const jobs = new Set<NativePrintJob>();
  let isEnding = false;

  place.shell.messages.onRequest("zezavav:print-preview", async (action, sender) => {
    const job = [...jobs].find((job) => job.isPreview(sender));
    if (!job || !previewActions.includes(action as PreviewAction))
      throw new Error("Print control rejected.");
    try {
      await job.follow(action as PreviewAction);
    } catch (error) {
      const { message } = error as Error;
      if (!sender.window.isOpen) return; // its dialogs were taken away with it
      await place.shell.dialogs.showError({ title: "Printing", message, window: sender.window });
    }
  });

  return {
    async prepareNativePrint(model, options, onClosed) {
      if (isEnding) throw new Error("The application is closing.");
      const copySources = snapshotCopySources(options.copySources);
      const output = await withPauses(printDocumentSteps(model, options));
      const end = () => {
        jobs.delete(job);
        onClosed();
      };
      const job = new NativePrintJob(place, output, copySources, end, options.trace);
      jobs.add(job);
      if (isEnding) await job.close(); // it began while the page was made
      await job.prepare();
      return job;
    },
    async close() {
      isEnding = true;
      await Promise.all(Array.from(jobs, (job) => job.close()));
    },
  };
}
