// Runs in the video window's page before the page's own scripts, and gives it
// `window.tamwickVideo`. That window has no other way to the main process.

import type { PageChannel } from "../../../shell/shell";
import { createTamwickVideo } from "./create-tamwick-video";

declare const pageChannel: PageChannel;

if (window === window.top)
  Object.defineProperty(window, "tamwickVideo", { value: createTamwickVideo(pageChannel) });
