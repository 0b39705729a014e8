// Which role this process plays. Only that role's code is loaded: a second start
// hands its file to the first one and ends before anything else is read.

import path from "node:path";
import { buildSettings } from "./build-settings";
import { readCommandLine } from "./core/app/command-line";
import { openApplicationWindow } from "./core/app/open-window";
import { sayFailedStart } from "./core/app/say-failed-start";
import { showSourcePlaces } from "./core/app/source-places";
import type { Handover } from "./core/app/zezavav";
import { workerSwitch } from "./print/pdf-import/worker-switches";
import { dialogs } from "./shell/dialogs/dialogs";
import { startShell } from "./shell/start-shell";

showSourcePlaces();
const args = process.argv.slice(2);
const folder = import.meta.dirname;

if (args.includes(workerSwitch)) {
  const { runPdfTextWorker } = await import("./print/pdf-import/pdf-text-worker");
  await runPdfTextWorker(args, folder);
} else {
  try {
    await startApplication();
  } catch (error) {
    await sayFailedStart({ dialogs }, buildSettings.applicationName, error as Error);
    process.exit(1); // also where the window stands already
  }
}

async function startApplication() {
  // What fails while nobody waits for it is told, and ends no work on open files.
  process.on("unhandledRejection", (reason) => console.error(reason));
  const { applicationName, isPreview } = buildSettings;
  const { file, profile } = readCommandLine(args);
  const dataDirectory = isPreview ? profile : undefined;
  const shell = await startShell<Handover>({
    applicationName,
    ...(dataDirectory && { dataDirectory }),
    handover: { file },
  });
  if (shell === "second") return;

  const title = isPreview ? `${applicationName} — Preview` : applicationName;
  const window = openApplicationWindow(shell, { folder, title });
  const { startZezavavApp } = await import("./application");
  const workspaceParent = dataDirectory ? shell.dataDirectory : shell.documentsDirectory;
  await startZezavavApp(shell, window, {
    programs: folder,
    pages: path.join(folder, "pages"),
    workspace: path.join(workspaceParent, "Tamwick"),
    file,
  });
}
