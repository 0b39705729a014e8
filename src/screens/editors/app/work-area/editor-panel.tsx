// The place of one open file. Its editor stays in the page while the file is open,
// so that selection and undo history outlive a change of tabs, and the keyboard
// returns to where it was.

import { useEffect, useMemo, useRef, useState, useSyncExternalStore } from "react";
import type { DocumentModel } from "../../../../core/model/document-model";
import type { DocumentView } from "../../../../core/model/document-session";
import { afterFrame } from "../../after-frame";
import type { EditorProps, Flush } from "../../editor-props";
import { wayBack } from "../../way-back";
import { useApp, useWindowState } from "../app-context";
import type { AppWindow } from "../app-window";
import { goToText, isInWork } from "../areas";
import { createFile } from "../create-file";
import { FaultBoundary } from "../fault-boundary";
import type { HostedScreens } from "./hosted-screens";

type EditorPanelProps = { id: string; isShown: boolean; screens: HostedScreens };

export function EditorPanel({ id, isShown, screens }: EditorPanelProps) {
  const app = useApp();
  const subscribe = useMemo(() => subscribeToFiles(app), [app]);
  const session = useSyncExternalStore(subscribe, () => app.files.get(id));
  const panel = useRef<HTMLElement>(null);
  // An editor that loads while another file is in front has never had the keyboard.
  const goBack = useRef(() => goToText(panel.current));
  // Many files may open at once, such as merged letters: each gets its editor when it is needed.
  const [wasShown, setShown] = useState(isShown);
  if (isShown && !wasShown) setShown(true);

  useEffect(() => {
    if (isShown) goBack.current();
  }, [isShown]);

  // What closed may have taken the keyboard along: the tab of another file, or the question.
  const openFiles = useWindowState((state) => state.files.length);
  const isAsking = useWindowState((state) => state.closing !== null);
  useEffect(() => {
    if (isShown && document.activeElement === document.body) goBack.current();
  }, [isShown, openFiles, isAsking]);

  if (!session || !wasShown) return null;
  return (
    <section
      ref={panel}
      className="editor-panel"
      aria-label={session.name}
      hidden={!isShown}
      onFocus={({ target, currentTarget }) => {
        // A dialog stands elsewhere in the page.
        if (currentTarget.contains(target) && isInWork(target)) goBack.current = wayBack(target);
      }}
    >
      {(session.reason || !(session.editable || session.isOpening)) && (
        <p className="reason" role="status">
          {session.reason || "This file is read-only."}
        </p>
      )}
      <FaultBoundary>
        <Editor {...{ session, isShown, screens }} />
      </FaultBoundary>
    </section>
  );
}

/** Editors show by themselves what is typed in them, and need not draw anything again for it. */
function subscribeToFiles({ files }: AppWindow) {
  return (listener: () => void) => files.subscribe(afterFrame(listener));
}

type ShownEditorProps = Omit<EditorPanelProps, "id"> & { session: DocumentView };

function Editor({ session, isShown, screens }: ShownEditorProps) {
  const app = useApp();
  const isFullScreen = useWindowState((state) => state.status!.fullScreen);
  // A page out of sight can't be scrolled, and would lose its place at another zoom.
  const [fullScreen, setFullScreen] = useState(isFullScreen);
  if (isShown && fullScreen !== isFullScreen) setFullScreen(isFullScreen);
  const { id } = session;
  const actions = useMemo(() => editorActions(app, id), [app, id]);
  const { DocumentEditor, SpreadsheetEditor, TextEditor } = screens;

  if (isKind(session, "text")) return <TextEditor session={session} {...actions} />;
  if (isKind(session, "document"))
    return (
      <DocumentEditor
        session={session}
        {...actions}
        onNew={() => void createFile(app, "document")}
        onExport={(format) => void app.exportDocument(id, format)}
        fullScreen={fullScreen}
      />
    );
  if (isKind(session, "workbook"))
    return (
      <SpreadsheetEditor
        session={session}
        {...actions}
        onExport={(format, options) => void app.exportSpreadsheet(id, format, options)}
      />
    );
  return null;
}

/** One record for the life of the editor, so that it is not redrawn for new functions. */
function editorActions(app: AppWindow, id: string) {
  return {
    onChange: (model) => app.files.change(id, model),
    onUnfinished: (withInput) => app.files.setUnfinished(id, withInput),
    onSave: (saveAs = false) => void app.save(saveAs),
    handOver: async () => (await app.files.prepare(id)).model,
    onOpen: () => void app.openFile(),
    onProjectCopy: app.show,
    onPrint: (mode, options) => void app.print(mode, options),
    onFullScreen: () => void app.setFullScreen(true),
    report: app.messages.at(id),
    registerFlush: (flush) => app.files.registerFlush(id, flush),
  } satisfies Omit<EditorProps<DocumentModel>, "session"> & {
    registerFlush: (flush: Flush | null) => void;
  };
}

function isKind<Kind extends DocumentModel["kind"]>(
  session: DocumentView,
  kind: Kind,
): session is DocumentView<Extract<DocumentModel, { kind: Kind }>> {
  return session.model.kind === kind;
}
