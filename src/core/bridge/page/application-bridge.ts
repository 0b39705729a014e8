// Runs in the application's page before the page's own scripts, and gives it
// `window.tamwick`: the only way out of the page. The names that may be asked for
// are fixed here, and nothing in the page can replace the object.

import type { PageChannel } from "../../../shell/shell";
import { createTamwick } from "./create-tamwick";

declare const pageChannel: PageChannel;

// Frames inside the page, such as a mail, get nothing.
if (window === window.top)
  Object.defineProperty(window, "tamwick", { value: createTamwick(pageChannel) });
