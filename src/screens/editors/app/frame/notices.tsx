// The lines below the work: a running import, and the window's one message. They come
// and go while somebody clicks, so they lie where nothing above them has to move.

import { X } from "lucide-react";
import { IconButton } from "../../../look/icon-button";
import { keepKeyboard } from "../../keep-keyboard";
import { useApp, useWindowState } from "../app-context";

export function Notices() {
  const app = useApp();
  const notice = useWindowState((state) => state.notice);
  const isNews = useWindowState((state) => state.noticeIsNews);
  const isImporting = useWindowState((state) => state.status!.pdfImporting);
  return (
    <>
      {isImporting && (
        <div className="notice calm" role="status">
          <span className="message">Importing PDF text…</span>
          <button type="button" onClick={() => void app.ask("pdfCancel")}>
            Cancel import
          </button>
        </div>
      )}
      {notice && (
        <div className={isNews ? "notice calm" : "notice"} role="alert">
          <span className="message">{notice}</span>
          <IconButton
            label="Dismiss message"
            icon={X}
            onMouseDown={keepKeyboard}
            onClick={() => app.report("")}
          />
        </div>
      )}
    </>
  );
}
