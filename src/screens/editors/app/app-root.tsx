// The root of the application window.

import { QuietPanel } from "../../look/quiet-panel";

export function AppRoot() {
  return <QuietPanel>Opening your local workspace…</QuietPanel>;
}
