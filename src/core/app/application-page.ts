// The window's page, the only one that has a say in the application.

import type { Sender } from "../../shell/shell";
import type { Zezavav } from "./zezavav";

export const applicationAddress = "tamwick://zezavav/index.html";

/** Frames inside the page and other windows are not it. */
export function isApplicationPage({ window }: Pick<Zezavav, "window">, sender: Sender): boolean {
  return sender.window === window && sender.isTopFrame && sender.address === applicationAddress;
}
