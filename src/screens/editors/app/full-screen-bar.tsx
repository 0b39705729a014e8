// The way back out of full screen, and to the editors' tools.

import { Minimize2 } from "lucide-react";
import { useApp, useWindowState } from "./app-context";

export function FullScreenBar() {
  const app = useApp();
  const toolbarShown = useWindowState((state) => state.toolbarShown);
  return (
    <div className="full-screen-bar">
      <button
        type="button"
        className="quiet"
        aria-expanded={toolbarShown}
        onClick={() => app.toggleToolbar()}
      >
        {toolbarShown ? "Hide Toolbar" : "Show Toolbar"}
      </button>
      <button type="button" className="quiet" onClick={() => void app.setFullScreen(false)}>
        <Minimize2 size={16} aria-hidden="true" />
        Exit Full Screen
      </button>
    </div>
  );
}
