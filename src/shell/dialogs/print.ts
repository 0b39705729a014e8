// Prints a finished PDF on a printer that the user chooses, through the system's
// print service.

import type { PrintJob } from "../shell";
import type { DialogProgram } from "./dialog-program";
import { cupsPrinters } from "./printers";
import { windowsPrinters } from "./windows-printers";

export async function print(
  job: PrintJob,
  program: DialogProgram,
): Promise<"printed" | "cancelled"> {
  const printers = process.platform === "win32" ? windowsPrinters : cupsPrinters;
  const names = await printers.list().catch(() => []);
  if (names.length === 0) throw new Error("The system could not enumerate printers.");
  job.onPrinters?.(names.length);
  const printer = await program.chooseItem({
    title: "Print",
    message: "Choose a printer.",
    items: names,
    window: job.window,
  });
  if (printer === undefined) return "cancelled";
  await printers.print(job, printer);
  return "printed";
}
