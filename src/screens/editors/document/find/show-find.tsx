// Ways to "Find and replace": the ribbon, and Ctrl+F or Ctrl+H wherever the keyboard is.

import { useEffect } from "react";
import { useOpenDocument, type OpenDocument } from "../open-document";
import { FindReplaceDialog } from "./find-replace-dialog";

export function showFind(opened: OpenDocument): void {
  opened.props.report(""); // an old message would hide a new one that is the same
  opened.showDialog(<FindReplaceDialog />);
}

export function useFindKeys(): void {
  const opened = useOpenDocument();
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      const isFind = (event.ctrlKey || event.metaKey) && /^[fh]$/i.test(event.key);
      const isShown = opened.editor.view.dom.checkVisibility(); // not in a hidden tab
      if (!isFind || event.altKey || event.shiftKey || !isShown) return;
      event.preventDefault(); // the browser's own search never comes
      if (!document.querySelector('[role="dialog"]')) showFind(opened);
    };
    window.addEventListener("keydown", press);
    return () => window.removeEventListener("keydown", press);
  }, [opened]);
}
