// The print preview: the finished PDF as the browser shows it, and above it all that can be
// done with it.

import { FileDown, Printer, X, ZoomIn, ZoomOut } from "lucide-react";
import { useEffect, useReducer } from "react";
import type { PreviewAction, TamwickPrint } from "../../core/bridge/tamwick";
import { IconButton } from "../look/icon-button";
import { shortcutKey } from "../shortcut-key";
import "./print-preview.css";
import { largest, nextZoom, smallest, trueSize } from "./zoom";

declare global {
  interface Window {
    readonly tamwickPrint: TamwickPrint;
  }
}

type Change = (zoom: number) => number;

const act = (action: PreviewAction) => void window.tamwickPrint.request(action);

export function PrintPreview() {
  const [{ zoom, frame }, setZoom] = useReducer(zoomed, { zoom: trueSize, frame: 0 });

  useEffect(() => {
    function follow(event: KeyboardEvent) {
      const shortcut = shortcuts[shortcutName(event)];
      if (!shortcut) return;
      event.preventDefault();
      if (typeof shortcut === "string") act(shortcut);
      else setZoom(shortcut);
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
          <IconButton
            label="Zoom out"
            icon={ZoomOut}
            disabled={zoom === smallest}
            onClick={() => setZoom(zoomOut)}
          />
          <button type="button" className="quiet" onClick={() => setZoom(resetZoom)}>
            Reset zoom
          </button>
          <IconButton
            label="Zoom in"
            icon={ZoomIn}
            disabled={zoom === largest}
            onClick={() => setZoom(zoomIn)}
          />
        </div>
        <IconButton label="Close preview" icon={X} onClick={() => act("close")} />
      </header>
      <iframe key={frame} title="Pages" src={`./preview.pdf#toolbar=0${sizeOf(zoom)}`} />
    </main>
  );
}

/**
 * The browser takes a new size only in a new frame. That also ends a zoom by the mouse wheel,
 * of which we hear nothing.
 */
const zoomed = ({ zoom, frame }: { zoom: number; frame: number }, change: Change) => ({
  zoom: change(zoom),
  frame: frame + 1,
});

/** Without one, the browser shows also a wide page from edge to edge. */
const sizeOf = (zoom: number) => (zoom === trueSize ? "" : `&zoom=${zoom}`);

const zoomIn = (zoom: number) => nextZoom(zoom, 1);
const zoomOut = (zoom: number) => nextZoom(zoom, -1);
const resetZoom = () => trueSize;

const shortcuts: Partial<Record<string, PreviewAction | Change>> = {
  "Ctrl+p": "print",
  "Ctrl+Shift+s": "exportPdf",
  "Ctrl+w": "close",
  escape: "close",
  "Ctrl++": zoomIn,
  "Ctrl+=": zoomIn,
  "Ctrl+Shift++": zoomIn,
  "Ctrl+-": zoomOut,
  "Ctrl+0": resetZoom,
};

function shortcutName(event: KeyboardEvent): string {
  const { ctrlKey, metaKey, shiftKey } = event;
  return `${ctrlKey || metaKey ? "Ctrl+" : ""}${shiftKey ? "Shift+" : ""}${shortcutKey(event)}`;
}
