// One spreadsheet editor alone on a page, with the fake main process behind it. The line
// above it makes the check of edits slow or lets it refuse; in the console, and for tests,
// `editorPage` does the same.

import "../../../testing/install-fake-tamwick";
import { useState, useSyncExternalStore } from "react";
import { createRoot } from "react-dom/client";
import type { WorkbookContent } from "../../../../core/model/document-model";
import type { DocumentView } from "../../../../core/model/document-session";
import { blankWorkbook, type WorkbookModel } from "../../../../workbook/model/workbook-model";
import { largeWorkbook, sampleWorkbook } from "../../../../workbook/testing/sample-workbook";
import "../../../look/look.css";
import type { FakeTamwick } from "../../../testing/fake-tamwick";
import "../../app/app.css";
import type { Flush } from "../../editor-props";
import { SpreadsheetEditor } from "../spreadsheet-editor";

type FileOptions = Partial<Pick<DocumentView, "editable" | "imported" | "macrosPreserved">>;

export type EditorPage = {
  /** Shows another workbook in a new editor, and starts over with everything below. */
  open(model: WorkbookModel, options?: FileOptions): void;
  /** The file as the window has it, with the last accepted model. */
  file: DocumentView<WorkbookContent>;
  /** Every message of the notice line, oldest first. */
  messages: string[];
  /** What the editor asked the window for: "print", "export", … */
  actions: unknown[][];
  /** How long each check takes, in milliseconds. A new value holds at once. */
  delay: number;
  /** The sentence with which the next checks are refused, or the empty text. */
  refusal: string;
  /** What the window awaits before a save. */
  flush: Flush | null;
};

declare global {
  interface Window {
    editorPage: EditorPage;
  }
}

const listeners = new Set<() => void>();
let count = 0;

const page: EditorPage = {
  open(model, options = {}) {
    Object.assign(page, { file: newFile(model, options), messages: [], actions: [] });
    Object.assign(page, { delay: 0, refusal: "" });
    tell();
  },
  file: newFile(blankWorkbook(), {}),
  messages: [],
  actions: [],
  delay: 0,
  refusal: "",
  flush: null,
};
window.editorPage = page;

(window.tamwick as FakeTamwick).answer({
  validate: async () => {
    const { refusal } = page;
    for (const start = performance.now(); performance.now() - start < page.delay;)
      await new Promise((resolve) => setTimeout(resolve, 10));
    if (refusal) throw new Error(refusal);
    return true as const;
  },
});

function newFile(model: WorkbookModel, options: FileOptions): DocumentView<WorkbookContent> {
  return {
    id: `workbook-${(count += 1)}`,
    path: "",
    name: "Untitled.xlsx",
    model,
    editable: true,
    reason: "",
    imported: false,
    dirty: false,
    extension: ".xlsx",
    macrosPreserved: false,
    macrosExecuted: false,
    ...options,
  };
}

function tell() {
  for (const listener of listeners) listener();
}

const note =
  (name: string) =>
  (...details: unknown[]) =>
    void page.actions.push([name, ...details]);

const actions = {
  onSave: note("save"),
  handOver: () => Promise.resolve(page.file.model),
  onOpen: note("open"),
  onProjectCopy: note("projectCopy"),
  onPrint: note("print"),
  onExport: note("export"),
  onFullScreen: note("fullScreen"),
  onChange(model: WorkbookContent) {
    page.file = { ...page.file, model, dirty: true };
    tell();
  },
  onUnfinished: () => {},
  registerFlush: (flush: Flush | null) => void (page.flush = flush),
  report(message: string) {
    page.messages.push(message);
    tell();
  },
};

const workbooks: Record<string, () => WorkbookModel> = {
  blank: blankWorkbook,
  sample: sampleWorkbook,
  large: () => largeWorkbook(5, 18_000),
};

function Page() {
  const file = useSyncExternalStore(subscribe, () => page.file);
  const message = useSyncExternalStore(subscribe, () => page.messages.at(-1));
  const [delay, setDelay] = useState(0);
  return (
    <section className="editor-panel" style={{ height: "100%" }}>
      <form style={{ display: "flex", gap: "1rem", alignItems: "center" }}>
        {Object.entries(workbooks).map(([name, make]) => (
          <button key={name} type="button" onClick={() => page.open(make())}>
            {name}
          </button>
        ))}
        <label>
          Check takes (ms){" "}
          <input
            type="number"
            value={delay}
            onChange={({ target }) => setDelay((page.delay = target.valueAsNumber || 0))}
          />
        </label>
        <label>
          Refuse{" "}
          <input
            type="checkbox"
            onChange={({ target }) => {
              page.refusal = target.checked ? "This workbook can’t be saved." : "";
            }}
          />
        </label>
        <output>{message}</output>
      </form>
      <SpreadsheetEditor key={file.id} session={file} {...actions} />
    </section>
  );
}

function subscribe(listener: () => void) {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

createRoot(document.getElementById("root")!).render(<Page />);
