// What a benchmark needs on the computer. Where that is missing, it ends with one sentence.

import { findProgram } from "../../../src/shell/find-program";
import { browser } from "../../../src/testing/open-application";
import { endWithout, isTrial } from "../../lib/trial";

export function needWindow(): void {
  const hasDisplay = process.env.DISPLAY || process.env.WAYLAND_DISPLAY;
  if (!browser || !hasDisplay) endWithout("a display and Chromium, Chrome or Edge");
}

/** `name` is what its makers call it, `command` what starts it. */
export function needProgram(name: string, command: string): void {
  if (isTrial || !findProgram([command])) endWithout(name);
}
