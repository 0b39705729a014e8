// The print preview: the finished PDF as the browser shows it, and above it all that can be
// done with it.

import { FileDown, Printer, X, ZoomIn, ZoomOut } from "lucide-react";
import { useEffect, useReducer } from "react";
import type { PreviewAction, TamwickPrint } from "../../core/bridge/tamwick";
import { IconButton } from "../look/icon-button";
import { shortcutKey } from "../shortcut-key";
import "./print-preview.css";

declare global {
  interface Window {
    readonly tamwickPrint: TamwickPrint;
  }
}

const act = (action: PreviewAction) => void window.tamwickPrint.request(action);

export function PrintPreview() {
  // A new frame begins with its own size, in which also wide pages are seen from edge to edge.
  const [frame, resetZoom] = useReducer((frame: number) => frame + 1, 0);

  useEffect(() => {
    function follow(event: KeyboardEvent) {
      const shortcut = shortcuts[shortcutName(event)];
      if (!shortcut) return;
      event.preventDefault();
      if (shortcut === "resetZoom") resetZoom();
      else act(shortcut);
    }
    window.addEventListener("keydown", follow);
    return () => window.removeEventListener("keydown", follow);
  }, []);

  return (
    <main className="print-preview">
      <header onMouseDown={(event) => event.preventDefault() /* the pages keep the keyboard */}>
        <button
          type="button"
          className="primary"
          title="Print (Ctrl+P)"
          onClick={() => act("print")}
        >
          <Printer size={18} aria-hidden="true" />
          Print…
        </button>
        <button type="button" title="Export PDF (Ctrl+Shift+S)" onClick={() => act("exportPdf")}>
          <FileDown size={18} aria-hidden="true" />
          Export PDF…
        </button>
        <div className="zoom" role="group" aria-label="Zoom">
          <IconButton label="Zoom out" icon={ZoomOut} onClick={() => act("zoomOut")} />
          <button type="button" className="quiet" onClick={resetZoom}>
            Reset zoom
          </button>
          <IconButton label="Zoom in" icon={ZoomIn} onClick={() => act("zoomIn")} />
        </div>
        <IconButton label="Close preview" icon={X} onClick={() => act("close")} />
      </header>
      <iframe key={frame} title="Pages" src="./preview.pdf#toolbar=0" />
    </main>
  );
}

const shortcuts: Partial<Record<string, PreviewAction | "resetZoom">> = {
  "Ctrl+p": "print",
  "Ctrl+Shift+s": "exportPdf",
  "Ctrl+w": "close",
  escape: "close",
  "Ctrl++": "zoomIn",
  "Ctrl+=": "zoomIn",
  "Ctrl+Shift++": "zoomIn",
  "Ctrl+-": "zoomOut",
  "Ctrl+0": "resetZoom",
};

function shortcutName(event: KeyboardEvent): string {
  const { ctrlKey, metaKey, shiftKey } = event;
  return `${ctrlKey || metaKey ? "Ctrl+" : ""}${shiftKey ? "Shift+" : ""}${shortcutKey(event)}`;
}
