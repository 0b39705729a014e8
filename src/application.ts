// Builds the application's services in their order, hands them to each other and
// to the core, and shows the window. The only file that knows everything.

import { readFileSync } from "node:fs";
import path from "node:path";
import { version } from "../package.json";
import { buildSettings } from "./build-settings";
import { readCommandLine } from "./core/app/command-line";
import { flushPage, receiveFlushed } from "./core/app/flush";
import { answerPrivateAddresses } from "./core/app/private-addresses";
import { quit } from "./core/app/quit";
import { receiveShellFile } from "./core/app/shell-files";
import { broadcast } from "./core/app/status";
import { isApplicationPage } from "./core/app/trusted";
import { followWindow } from "./core/app/window-life";
import { applicationAddress, createZezavav, type Handover, type Zezavav } from "./core/app/zezavav";
import { answerCommands } from "./core/bridge/main/request-channel";
import { dispatch } from "./core/commands/dispatch";
import { recoverFileOperations } from "./core/commands/workspace-commands";
import type { Services } from "./core/services/services";
import type { StoreFormats } from "./core/store/contract";
import { DocumentStore } from "./core/store/document-store";
import { validateNativeRaster } from "./documents/model/pictures/native-raster";
import { pictureInfo } from "./documents/model/pictures/picture-info";
import type { AppWindow, Shell } from "./shell/shell";
import { startShell } from "./shell/start-shell";

const applicationName = "Tamwick Zezavav";

/** `folder` holds the application's own files, as they are built. */
export async function startApplication(args: string[], folder: string): Promise<void> {
  const { file, profile } = readCommandLine(args);
  const dataDirectory = buildSettings.isPreview ? profile : undefined;
  const shell = await startShell<Handover>({
    applicationName,
    ...(dataDirectory && { dataDirectory }),
    handover: { file },
  });
  // The instance that runs already has taken the file.
  if (shell === "second") return;
  const workspaceParent = dataDirectory ? shell.dataDirectory : shell.documentsDirectory;
  await startZezavav(shell, { folder, file, workspace: path.join(workspaceParent, "Tamwick") });
}

export type StartZezavav = { folder: string; workspace: string; file?: string | undefined };

/** Ends when the application stands, or has said why it does not. */
export async function startZezavav(
  shell: Shell<Handover>,
  { folder, workspace, file }: StartZezavav,
): Promise<void> {
  // The browser takes the longest to start, so everything else is built meanwhile.
  const window = openWindow(shell, folder);
  let zezavav: Zezavav | undefined;
  try {
    zezavav = buildZezavav(shell, window, workspace);
    receiveShellFile(zezavav, file);
    await showPage(zezavav, path.join(folder, "pages"));
    await finishStart(zezavav);
  } catch (error) {
    if (zezavav?.closing) return;
    window.ignoreInput();
    const message = (error as Error).message;
    await shell.dialogs
      .showError({ title: `${applicationName} could not start`, message, window })
      .catch(() => console.error(`${applicationName} could not start: ${message}`));
    process.exitCode = 1;
    await (zezavav ? quit(zezavav) : shell.quit());
  }
}

function openWindow(shell: Shell<Handover>, folder: string): AppWindow {
  return shell.openWindow({
    title: buildSettings.isPreview ? `${applicationName} — Preview` : applicationName,
    width: 1380,
    height: 920,
    smallestWidth: 960,
    smallestHeight: 680,
    colour: "#edf1f6",
    openingText: "Opening your local workspace…",
    icon: path.join(
      folder,
      "../assets",
      process.platform === "win32" ? "tamwick.ico" : "tamwick.png",
    ),
    script: readFileSync(path.join(folder, "bridges/application-bridge.js"), "utf8"),
  });
}

/**
 * Each service may use those before it, and only those. The order: store, macros, PDF
 * import, templates, local media, connection, photos and server files, workspace files,
 * file operations, server media, organizer, mail pictures.
 */
function buildZezavav(shell: Shell<Handover>, window: AppWindow, workspace: string): Zezavav {
  const services: Services = {
    pictureTools: {
      pictureInfo,
      validateNativeRaster: (bytes, limits) =>
        validateNativeRaster(bytes, limits, (picture) =>
          shell.pictures.size(picture, { pixels: limits.maxPixels }),
        ),
    },
  };
  const { website, feedback } = buildSettings;
  return createZezavav({
    version,
    shell,
    window,
    store: new DocumentStore(shell.dataDirectory, workspace, formats),
    services,
    addresses: { website, feedback },
  });
}

/** What the store can read and write besides plain text. */
const formats: StoreFormats = {};

async function showPage(zezavav: Zezavav, pages: string): Promise<void> {
  const { services, shell, window } = zezavav;
  shell.answerAddresses(answerPrivateAddresses(services, pages));
  answerCommands({
    messages: shell.messages,
    isTrusted: (sender) => isApplicationPage(zezavav, sender),
    dispatch: (command, payload) => dispatch(zezavav, command, payload),
  });
  shell.messages.onMessage("zezavav:flushed", (answer, sender) =>
    receiveFlushed(zezavav, answer, sender),
  );
  followWindow(zezavav);
  shell.onSecondStart(({ file }) => {
    receiveShellFile(zezavav, file);
    void window.focus();
  });
  await window.load(applicationAddress);
}

/** The user may be typing by now. A failure ends the start, but not before that is a draft. */
async function finishStart(zezavav: Zezavav): Promise<void> {
  try {
    await zezavav.services.connection?.start();
    await recoverFileOperations(zezavav);
    broadcast(zezavav);
  } catch (error) {
    zezavav.window.ignoreInput();
    await flushPage(zezavav).catch(console.error);
    throw error;
  }
}
