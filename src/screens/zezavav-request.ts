// The screens' one way to the main process.

import type { Tamwick } from "../core/bridge/tamwick";

declare global {
  interface Window {
    /** Installed before the page's own scripts run. */
    readonly tamwick: Tamwick;
  }
}

/** Gives the answer, or throws the sentence for the user, with its `code` where there is one. */
export const zezavavRequest: Tamwick["request"] = (command, ...payload) =>
  window.tamwick.request(command, ...payload);
