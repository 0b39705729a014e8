// One tab for each open file.

import { FileText, NotepadText, Sheet, X } from "lucide-react";
import { useEffect, useRef } from "react";
import type { DocumentKind } from "../../../../core/model/document-model";
import { strangersLine } from "../../../../core/model/text/strangers-text";
import { scrollSideways } from "../../../look/scroll-sideways";
import { keepKeyboard } from "../../keep-keyboard";
import { useApp, useWindowState } from "../app-context";
import type { FileSummary } from "../app-window";
import { goToNextArea } from "../areas";
import { useVisibleFile } from "../visible-file";

const icons = { document: FileText, workbook: Sheet, text: NotepadText } satisfies Record<
  DocumentKind,
  unknown
>;

export function FileTabs() {
  const app = useApp();
  const all = useWindowState((state) => state.files);
  const files = all.filter(({ isClosing }) => !isClosing);
  const section = useWindowState((state) => state.section);
  const visible = useVisibleFile();
  const selected = useRef<HTMLDivElement>(null);
  const row = useKeyboardAfterClosing(files, visible !== undefined);

  useEffect(() => {
    const show = () => selected.current?.scrollIntoView({ block: "nearest", inline: "nearest" });
    show();
    addEventListener("resize", show);
    return () => removeEventListener("resize", show);
  }, [visible?.id, visible?.name, section, files.length]);

  if (files.length === 0) return null;
  return (
    <nav
      className="file-tabs scrolling-row"
      aria-label="Open files"
      ref={row}
      onMouseDown={keepKeyboard}
      onWheel={scrollSideways}
    >
      {files.map(({ id, name, path, kind, dirty }) => {
        const Icon = icons[kind];
        const isSelected = id === visible?.id;
        return (
          <div
            key={id}
            className={isSelected ? `file-tab ${kind} selected` : `file-tab ${kind}`}
            ref={isSelected ? selected : undefined}
          >
            <button
              type="button"
              title={strangersLine(path) || name} // files of one name lie in different folders
              aria-current={isSelected ? "page" : undefined}
              onClick={() => app.chooseFile(id)}
            >
              <Icon size={16} aria-hidden="true" />
              <span className="name">
                <span>{name}</span>
                {dirty && " •"}
              </span>
            </button>
            <button
              type="button"
              className="icon"
              aria-label={`Close ${name}`}
              onClick={() => void app.close(id)}
            >
              <X size={15} aria-hidden="true" />
            </button>
          </div>
        );
      })}
    </nav>
  );
}

/**
 * What closed may have taken the keyboard along: its text, its tab, or the question about it.
 * Where no other file is in front, it waits on the tab that stands there now.
 */
function useKeyboardAfterClosing(files: readonly FileSummary[], isShown: boolean) {
  const row = useRef<HTMLElement>(null);
  const isAsking = useWindowState(({ closing }) => closing !== null);
  const known = useRef(files);
  const gap = useRef(-1); // where the tab of the closed file stood
  useEffect(() => {
    const place = known.current.findIndex(({ id }) => files.every((file) => file.id !== id));
    if (place >= 0) gap.current = place;
    known.current = files;
    if (gap.current < 0 || isAsking) return;
    const tabs = row.current?.querySelectorAll<HTMLElement>(".file-tab > :first-child") ?? [];
    const next = tabs[Math.min(gap.current, tabs.length - 1)];
    gap.current = -1;
    const holder = document.activeElement;
    if (isShown || (holder && holder !== document.body && holder.checkVisibility())) return;
    if (next) next.focus();
    else goToNextArea(1);
  });
  return row;
}
