// Runs in the print preview's page before the page's own scripts, and gives it
// `window.tamwickPrint`. That window has no other way to the main process.

import type { PageChannel } from "../../../shell/shell";
import type { TamwickPrint } from "../tamwick";

declare const pageChannel: PageChannel;

if (window === window.top) {
  const tamwickPrint = Object.freeze<TamwickPrint>({
    request: async (action) => void (await pageChannel.request("zezavav:print-preview", action)),
  });
  Object.defineProperty(window, "tamwickPrint", { value: tamwickPrint });
}
