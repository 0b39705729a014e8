import { useWindowState } from "./app-context";
import type { FileSummary, WindowState } from "./app-window";

/** The open file whose editor shows now. */
export function visibleFile({ section, files, active }: WindowState): FileSummary | undefined {
  if (section !== "documents" && section !== "spreadsheets") return undefined;
  return files.find((file) => file.id === active && !file.isClosing);
}

export function useVisibleFile() {
  return useWindowState(visibleFile);
}
