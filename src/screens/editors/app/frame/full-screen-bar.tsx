// The way back out of full screen, and to the editors' tools.

import { Minimize2 } from "lucide-react";
import { keepKeyboard } from "../../keep-keyboard";
import { useApp, useWindowState } from "../app-context";
import { sections } from "../sections";
import { useVisibleFile } from "../visible-file";

export function FullScreenBar() {
  const app = useApp();
  const toolbarShown = useWindowState((state) => state.toolbarShown);
  const section = useWindowState((state) => state.section);
  const file = useVisibleFile();
  return (
    <header className="full-screen-bar" onMouseDown={keepKeyboard}>
      <h1>{file?.name ?? sections[section].label}</h1>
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
    </header>
  );
}
