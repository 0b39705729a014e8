// From a command's name to its handler. The names are the bridge's, and no others.

import path from "node:path";
import { explainedRead } from "../files/explained";
import type { Zezavav } from "../app/zezavav";
import type { Commands } from "../bridge/commands";
import { documentCommands } from "./document-commands";
import { exportCommands } from "./export-commands";
import type { Handlers } from "./handlers";
import { macroCommands } from "./macro-commands";
import { mediaCommands } from "./media-commands";
import { organizerCommands } from "./organizer-commands";
import { templateCommands } from "./template-commands";
import { textCommands } from "./text-commands";
import { workspaceCommands } from "./workspace-commands";

const handlers: Handlers<Commands> = {
  ...documentCommands,
  ...textCommands,
  ...exportCommands,
  ...workspaceCommands,
  ...organizerCommands,
  ...mediaCommands,
  ...templateCommands,
  ...macroCommands,
};

type Handler = (zezavav: Zezavav, payload: object) => unknown;
const table = new Map(Object.entries(handlers)) as Map<string, Handler>;

export async function dispatch(
  zezavav: Zezavav,
  command: string,
  payload: object,
): Promise<unknown> {
  const handler = table.get(command);
  if (!handler) throw new Error("Unsupported zezavav command.");
  try {
    return await handler(zezavav, payload);
  } catch (error) {
    // Who writes a file says what is safe. What is left is one that could not be read.
    const { path: file } = error as NodeJS.ErrnoException;
    throw file === undefined ? error : explainedRead(error, path.basename(file));
  }
}
