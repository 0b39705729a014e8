// Prints a finished PDF on a printer that the user chooses, through the system's
// print service.

import { spawn } from "node:child_process";
import type { PrintJob } from "../shell";
import type { DialogProgram } from "./dialog-program";

export async function print(
  { title, pdf, paper, window }: PrintJob,
  program: DialogProgram,
): Promise<"printed" | "cancelled"> {
  const printers = (await run("lpstat", ["-e"]).catch(() => "")).split("\n").filter(Boolean);
  if (printers.length === 0) throw new Error("The system could not enumerate printers.");
  const printer = await program.chooseItem({
    title: "Print",
    message: "Choose a printer.",
    items: printers,
    window,
  });
  if (printer === undefined) return "cancelled";
  const media =
    typeof paper === "string" ? paper : `Custom.${paper.width / 1000}x${paper.height / 1000}mm`;
  await run(
    "lp",
    [
      ...["-d", printer, "-t", title],
      ...["-o", `media=${media}`, "-o", "print-scaling=none"],
      "-", // the PDF follows
    ],
    pdf,
  );
  return "printed";
}

function run(program: string, options: string[], input: Uint8Array = new Uint8Array()) {
  return new Promise<string>((resolve, reject) => {
    const child = spawn(program, options);
    let output = "";
    let complaint = "";
    child.stdout.setEncoding("utf8").on("data", (text) => (output += text));
    child.stderr.setEncoding("utf8").on("data", (text) => (complaint += text));
    child.on("error", reject);
    child.on("close", (code) =>
      code === 0 ? resolve(output) : reject(new Error(complaint.trim())),
    );
    child.stdin.on("error", () => {}); // the program ended early and says why
    child.stdin.end(input);
  });
}
