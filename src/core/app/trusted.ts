import type { Sender } from "../../shell/shell";
import { applicationAddress, type Zezavav } from "./zezavav";

/** Frames inside the page and other windows have no say in the application. */
export function isApplicationPage({ window }: Pick<Zezavav, "window">, sender: Sender): boolean {
  return sender.window === window && sender.isTopFrame && sender.address === applicationAddress;
}
