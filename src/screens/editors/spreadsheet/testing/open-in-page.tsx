// An open workbook in a test's page (`// @vitest-environment jsdom`), with those parts of
// its screen that the test is about, and the open dialog.

import { act, type ReactNode } from "react";
import { createRoot } from "react-dom/client";
import { onTestFinished, vi } from "vitest";
import type { DocumentView } from "../../../../core/model/document-session";
import type { WorkbookModel } from "../../../../workbook/model/workbook-model";
import { fakeTamwick } from "../../../testing/fake-tamwick";
import type { SpreadsheetEditorProps } from "../../editor-props";
import { OpenWorkbook } from "../open-workbook";
import { useWorkbook, WorkbookContext } from "../use-workbook";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

/** Every check of an edit is answered with `refusal`, if there is one. */
type Options = { session?: Partial<DocumentView>; parts?: ReactNode; refusal?: string };

export async function openInPage(model: WorkbookModel, options: Options = {}) {
  const { session = {}, parts, refusal } = options;
  const tamwick = fakeTamwick({
    validate() {
      if (refusal) throw new Error(refusal);
      return true;
    },
  });
  Object.assign(window, { tamwick });
  const messages: string[] = [];
  const actions = { onPrint: vi.fn(), onExport: vi.fn() };
  const workbook = new OpenWorkbook({
    session: { id: "file", model, editable: true, imported: false, ...session },
    onChange: () => {},
    onUnfinished: () => {},
    report: (message: string) => message && messages.push(message),
    ...actions,
  } as unknown as SpreadsheetEditorProps);
  const root = createRoot(document.body.appendChild(document.createElement("div")));
  onTestFinished(async () => {
    await act(async () => root.unmount());
    document.body.replaceChildren();
  });
  await act(async () =>
    root.render(
      <WorkbookContext value={workbook}>
        {parts}
        <Dialog />
      </WorkbookContext>,
    ),
  );
  return { workbook, messages, tamwick, ...actions };
}

function Dialog() {
  return useWorkbook(({ view }) => view.dialog);
}
